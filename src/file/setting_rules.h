// What values a setting may have. Each line in content/settings states it in its comment:
//
//     NAME = value // unit, lowest..highest, what it does
//
// A text has "any" for its range. forge checks the game's own values against this, and the program's start
// checks those that a player gives on the command line or in user.ini.
#pragma once

#include <optional>
#include <string>
#include <string_view>

class SettingRule
{
public:
    // Returns nothing if the comment does not have the form above.
    static std::optional<SettingRule> fromComment(std::string_view comment);

    // Returns what is wrong with the value, as words to follow the setting's name, or "" for a good value.
    // An empty value is good: it leaves the setting unset.
    std::string findFault(std::string_view value) const;
    bool isText() const { return m_range == "any"; }
    // Returns the number, or the end of the range that it lies beyond.
    std::int32_t hold(std::int32_t value) const;

private:
    std::string m_range;
    bool m_wholeNumber = false;
};
