// The name of a member or variable, with all that can be known of it before it is looked up. A string value
// works this out once; names in the player's own tables do so when it is compiled.
#pragma once

#include "system/text.h"

#include <algorithm>
#include <cstdint>
#include <string_view>

struct KivStringValue;

// Compares without regard to case. Returns a negative number, 0 or a positive number.
constexpr int KivNameCompare(std::string_view a, std::string_view b)
{
    for (std::size_t i = 0; i < std::min(a.size(), b.size()); ++i)
        if (const int order = std::uint8_t(System::lowerCase(a[i])) - std::uint8_t(System::lowerCase(b[i])))
            return order;
    return (a.size() > b.size()) - (a.size() < b.size());
}

enum class KivNameKind : std::uint8_t
{
    unknown, // a string that has not been a name yet
    member,
    path,    // with "/", "." or ":"
    textKey, // "$…", the number of a text that the host translates
    // These mean the same on every object, when they are spelt exactly so.
    self,
    root,
    parent,
    level,
    global,
    math,
    key,
    externObject,
    super,
    target
};

struct KivName
{
    std::string_view text;
    std::uint32_t hash = 0; // decides the order of an object's members, which scripts can see
    KivNameKind kind = KivNameKind::member;
    KivStringValue* value = nullptr; // the string that it is the text of: saves a member table making one

    constexpr KivName(const char* name) : KivName(std::string_view(name)) {}
    constexpr KivName(std::string_view name) : text(name), kind(kindOf(name))
    {
        for (const char c : name)
            hash = hash * 33 + std::uint8_t(System::lowerCase(c));
        hash *= 33; // the 0 at its end counts
    }
    KivName(std::string_view name, std::uint32_t itsHash, KivNameKind itsKind, KivStringValue* itsValue)
        : text(name), hash(itsHash), kind(itsKind), value(itsValue)
    {
    }

    bool is(const KivName& other) const { return hash == other.hash && text == other.text; }
    bool isInAnyCase(const KivName& other) const
    {
        return hash == other.hash && (text == other.text || KivNameCompare(text, other.text) == 0);
    }

private:
    static constexpr KivNameKind kindOf(std::string_view name)
    {
        using enum KivNameKind;
        constexpr std::pair<std::string_view, KivNameKind> kSpecial[] = {
            {"this", self}, {"_root", root}, {"_parent", parent},      {"..", parent},   {"_global", global},
            {"Math", math}, {"Key", key},    {"extern", externObject}, {"super", super}, {"_target", target}};
        for (const auto& [special, itsKind] : kSpecial)
            if (name == special)
                return itsKind;
        if (name.size() == 7 && name.starts_with("_level") && name[6] >= '0' && name[6] <= '9')
            return level;
        if (name.starts_with('$'))
            return textKey;
        return std::ranges::any_of(name, [](char c) { return c == '/' || c == '.' || c == ':'; }) ? path
                                                                                                  : member;
    }
};

inline constexpr KivName kKivProto = "__proto__", kKivPrototype = "prototype", kKivLength = "length";

enum class KivCase
{
    exact,
    any
};

// The row of a table of the player's own whose `name` this is, or null.
template<class Row, std::size_t count>
const Row* KivFindRow(const Row (&table)[count], const KivName& name, KivCase rule)
{
    for (const Row& row : table)
        if (rule == KivCase::exact ? name.is(row.name) : name.isInAnyCase(row.name))
            return &row;
    return nullptr;
}
