// Named formulas, as the camera files define them: numbers, names, + - * /, brackets and a few functions. A
// name is evaluated when it is used, so a definition can be replaced without touching those that use it.
#pragma once

#include <map>
#include <string>
#include <string_view>

namespace Forge
{

struct Formula
{
    std::string text;
    std::string place; // file and line, for messages
};
using Formulas = std::map<std::string, Formula, std::less<>>;

class FormulaValues
{
public:
    // `given` are the names that have a value from the start. The formulas must outlive this object.
    FormulaValues(const Formulas& formulas, std::map<std::string, double, std::less<>> given)
        : m_formulas(formulas), m_values(std::move(given))
    {
    }

    bool has(std::string_view name) const { return m_values.contains(name) || m_formulas.contains(name); }
    // Throws an Error that names the line of a formula that is malformed, circular or not finite.
    double operator()(std::string_view name);

private:
    const Formulas& m_formulas;
    std::map<std::string, double, std::less<>> m_values;
    int m_depth = 0;
};

} // namespace Forge
