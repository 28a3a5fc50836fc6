// The statements of a method text, with its snippets expanded, and the reading of their words.
#pragma once

#include "forge/forge.h"
#include "system/number.h"

#include <algorithm>

namespace Forge
{

struct MethodStatement
{
    std::vector<std::string> words; // never empty
    int line;

    const std::string& keyword() const { return words[0]; }
    const std::string& word(std::size_t index) const; // throws if the statement is too short
    void expectWords(std::size_t count) const;

    template<class Number>
    Number number(std::size_t index) const
    {
        if (const auto value = NUMBER_read<Number>(word(index)))
            return *value;
        throw Error("'" + word(index) + "' is no number");
    }
};

// Commas count as blanks.
std::vector<MethodStatement> readMethodStatements(std::string_view text, std::string_view file);

// Returns the entry of a table whose `name` is this word, or null.
template<class Table>
auto findNamed(const Table& table, std::string_view name) -> decltype(&*std::begin(table))
{
    const auto found = std::ranges::find_if(table, [&](const auto& entry) { return entry.name == name; });
    return found == std::end(table) ? nullptr : &*found;
}

// The same, but throws an Error that says what kind of word was expected.
template<class Table>
const auto& lookUpNamed(const Table& table, std::string_view name, std::string_view what)
{
    if (const auto* entry = findNamed(table, name))
        return *entry;
    throw Error("'" + std::string(name) + "' is no " + std::string(what));
}

} // namespace Forge
