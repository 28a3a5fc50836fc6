/*
 * Evaluates arithmetic formulas by recursive descent and computes the number while reading,
 * without building a tree. Inside Parser, sum calls product, product calls factor, and factor goes
 * back to sum for brackets, which gives the usual precedence. A word that is neither a function
 * call nor a number is looked up in FormulaValues, which runs a new Parser on that name's formula
 * and keeps the result for later uses.
 */
#include "forge/cameras/formulas.h"

#include "forge/forge.h"
#include "system/angle.h"
#include "system/number.h"

namespace Forge
{
namespace
{

using Values = const std::vector<double>&;

struct Function
{
    std::string_view name;
    std::size_t arguments;
    // Reads its arguments by index without checking, so factor compares the count with `arguments`
    // before calling.
    double (*call)(Values);
};

// Like max(value, 0), with the corner rounded from -knee to knee.
double softPositive(double value, double knee)
{
    // The parabola meets both straight parts: at -knee it gives 0 and at knee it gives (2 *
    // knee)^2 / (4 * knee) = knee. A knee of 0 never reaches the division, because the comparison
    // is strict.
    return std::fabs(value) < knee ? (value + knee) * (value + knee) / (4 * knee) : std::max(value, 0.0);
}

// Angles are degrees.
constexpr Function kFunctions[] = {
    {"abs", 1, [](Values v) { return std::fabs(v[0]); }},
    {"min", 2, [](Values v) { return std::min(v[0], v[1]); }},
    {"max", 2, [](Values v) { return std::max(v[0], v[1]); }},
    {"clamp", 3, [](Values v) { return std::min(std::max(v[0], v[1]), v[2]); }},
    {"ease", 4,
     [](Values v) { return v[0] + softPositive(v[1] - v[0], v[3]) - softPositive(v[0] - v[2], v[3]); }},
    {"mix", 3, [](Values v) { return v[0] + (v[1] - v[0]) * v[2]; }},
    {"hypot", 2, [](Values v) { return std::sqrt(v[0] * v[0] + v[1] * v[1]); }},
    {"sin", 1, [](Values v) { return double(MATH_sin(float(v[0] / 360))); }},
    {"cos", 1, [](Values v) { return double(MATH_cos(float(v[0] / 360))); }},
    {"angle", 2, [](Values v) { return 360.0 * MATH_atan2(float(v[0]), float(v[1])); }}};

class Parser
{
public:
    Parser(const Formula& formula, FormulaValues& values)
        : m_formula(formula), m_rest(formula.text), m_values(values)
    {
    }

    double whole()
    {
        const double value = sum();
        if (skipSpaces(); !m_rest.empty())
            refuse("unexpected \"" + std::string(m_rest) + "\"");
        // Division by zero is not checked where it happens. An infinity or NaN that reaches the
        // end of a formula is refused here.
        if (!std::isfinite(value))
            refuse("the result is not a number");
        return value;
    }

private:
    [[noreturn]] void refuse(const std::string& why) const { throw Error(m_formula.place + ": " + why); }

    // The search returns npos when only spaces or nothing is left, and the minimum turns that into
    // the whole length.
    void skipSpaces() { m_rest.remove_prefix(std::min(m_rest.find_first_not_of(' '), m_rest.size())); }

    bool take(char sign)
    {
        skipSpaces();
        const bool there = m_rest.starts_with(sign);
        // Removes one character or none, so a sign that does not match stays for the next attempt.
        m_rest.remove_prefix(there);
        return there;
    }

    double sum()
    {
        // Folding from the left matters for minus: 7 - 2 - 1 is (7 - 2) - 1 = 4.
        for (double value = product();;)
            if (take('+'))
                value += product();
            else if (take('-'))
                value -= product();
            else
                return value;
    }

    double product()
    {
        for (double value = factor();;)
            if (take('*'))
                value *= factor();
            else if (take('/'))
                value /= factor();
            else
                return value;
    }

    // Reads what follows an opening bracket.
    std::vector<double> bracket()
    {
        std::vector<double> values{sum()};
        while (take(','))
            values.push_back(sum());
        if (!take(')'))
            refuse("a bracket is not closed");
        return values;
    }

    double factor()
    {
        // Binds tighter than the other operators, and signs may be stacked: --3 is 3.
        if (take('-'))
            return -factor();
        // The word is empty before a plain bracket. Spaces need no skipping here, since the failed
        // take('-') has done it.
        const std::string word(m_rest.begin(),
                               std::ranges::find_if_not(m_rest, [](unsigned char c)
                                                        { return std::isalnum(c) || c == '.' || c == '_'; }));
        m_rest.remove_prefix(word.size());
        if (take('('))
        {
            const std::vector<double> arguments = bracket();
            // Without a name, one value is simple grouping. Several values fall through to the
            // lookup and are refused there, as no function has an empty name.
            if (word.empty() && arguments.size() == 1)
                return arguments[0];
            const Function* function = std::ranges::find(kFunctions, word, &Function::name);
            if (function == std::end(kFunctions) || function->arguments != arguments.size())
                refuse("there is no function \"" + word + "\" with that many arguments");
            return function->call(arguments);
        }
        if (const auto number = NUMBER_read<double>(word))
            return *number;
        if (!m_values.has(word))
            refuse("\"" + word + "\" is not defined");
        return m_values(word);
    }

    const Formula& m_formula;
    std::string_view m_rest;
    FormulaValues& m_values;
};

} // namespace

double FormulaValues::operator()(std::string_view name)
{
    // Given values are found here too, so they win over a formula of the same name.
    if (const auto known = m_values.find(name); known != m_values.end())
        return known->second;
    const Formula& formula = m_formulas.at(std::string(name));
    // Nested evaluations of n formulas can be at most n deep unless one repeats. With a = b and b
    // = a, the third nested call exceeds 2 and throws.
    if (++m_depth > int(m_formulas.size()))
        throw Error(formula.place + ": \"" + std::string(name) + "\" depends on itself");
    const double value = Parser(formula, *this).whole();
    m_depth--;
    return m_values[std::string(name)] = value;
}

} // namespace Forge
