/*
 * Turns the comment behind a setting into a rule and measures values against it. fromComment cuts
 * unit and range off the front and keeps the range as text. findFault and hold split that text at
 * ".." and read both ends with number(); findFault judges a value as it was written, hold moves an
 * integer to the end that it lies beyond.
 */
#include "file/setting_rules.h"

#include "system/settings.h"

static std::string_view nextPart(std::string_view& comment)
{
    const std::size_t comma = std::min(comment.find(','), comment.size());
    const std::string_view part = comment.substr(0, comma);
    comment.remove_prefix(std::min(comma + 1, comment.size()));
    comment.remove_prefix(std::min(comment.find_first_not_of(' '), comment.size()));
    return part;
}

static std::optional<double> number(std::string_view text)
{
    const VarValue value = VAR_parsevalue(text);
    if (value.type == VarType::floating)
        return value.floating;
    if (value.type != VarType::integer)
        return std::nullopt;
    // Written with 0x, an integer of -1 becomes 4294967295, so a mask with its top bit set lies
    // above 0 and not below it.
    return text.starts_with("0x") ? double(std::uint32_t(value.integer)) : value.integer;
}

std::optional<SettingRule> SettingRule::fromComment(std::string_view comment)
{
    const std::string_view unit = nextPart(comment), range = nextPart(comment);
    // What is left of the comment after two parts is the description, which must be there too.
    if (unit.empty() || comment.empty() || (range != "any" && range.find("..") == std::string_view::npos))
        return std::nullopt;
    SettingRule rule;
    rule.m_range = range;
    rule.m_wholeNumber = unit == "switch" || unit == "team id";
    return rule;
}

std::string SettingRule::findFault(std::string_view value) const
{
    if (value.empty())
        return "";
    const VarType type = VAR_parsevalue(value).type;
    if (m_range == "any")
        return type == VarType::string ? "" : " is a text and needs quotes";

    const std::size_t dots = m_range.find("..");
    const auto lowest = number(m_range.substr(0, dots)), highest = number(m_range.substr(dots + 2)),
               given = number(value);
    if (!lowest || !highest || !given || *given < *lowest || *given > *highest)
        return " = " + std::string(value) + " is not within " + m_range;
    if (m_wholeNumber && type != VarType::integer)
        return " = " + std::string(value) + " is not a whole number";
    return "";
}

std::int32_t SettingRule::hold(std::int32_t value) const
{
    const std::size_t dots = m_range.find("..");
    if (dots == std::string::npos)
        return value;
    // An end that cannot be read becomes the value itself and so sets no limit. With "1..8", 12
    // becomes 8 and 0 becomes 1.
    const double lowest = number(m_range.substr(0, dots)).value_or(value),
                 highest = number(m_range.substr(dots + 2)).value_or(value);
    return value < lowest ? std::int32_t(lowest) : value > highest ? std::int32_t(highest) : value;
}
