// Fills placeholders in texts: "{0} of {1}" filled with 2 and 5 gives "2 of 5". A placeholder may occur
// several times and in any order, because translations need that. Escaping one as "\{0}" leaves it and every
// later {0} as they are.
#pragma once

#include "system/text.h"

struct FeFormatString
{
    System::VornString text;
    int next = 0; // number of the placeholder that the next call fills
};

FeFormatString& FEFMT_fillString(FeFormatString& format, std::string_view value);
inline constexpr auto& FEFMT_fillCStr = FEFMT_fillString;
FeFormatString& FEFMT_fillInt(FeFormatString& format, std::int32_t value);
FeFormatString& FEFMT_fillChar(FeFormatString& format, char value);

inline FeFormatString& FEFMT_fill(FeFormatString& format, std::string_view value)
{
    return FEFMT_fillString(format, value);
}
inline FeFormatString& FEFMT_fill(FeFormatString& format, std::int32_t value)
{
    return FEFMT_fillInt(format, value);
}
inline FeFormatString& FEFMT_fill(FeFormatString& format, char value)
{
    return FEFMT_fillChar(format, value);
}

// Fills the placeholders 0, 1, 2 ... with these values.
template<class... Values>
System::VornString FEFMT_format(std::string_view text, Values... values)
{
    FeFormatString format{std::string(text)};
    (FEFMT_fill(format, values), ...);
    return std::move(format.text);
}

inline constexpr auto& FEFMT_formatInt = FEFMT_format<std::int32_t>;
inline constexpr auto& FEFMT_formatIntInt = FEFMT_format<std::int32_t, std::int32_t>;
inline constexpr auto& FEFMT_formatInt3 = FEFMT_format<std::int32_t, std::int32_t, std::int32_t>;
inline constexpr auto& FEFMT_formatIntString = FEFMT_format<std::int32_t, std::string_view>;
inline constexpr auto& FEFMT_formatInt2 = FEFMT_format<std::int32_t, std::string_view, std::int32_t>;
inline constexpr auto& FEFMT_formatChar = FEFMT_format<char>;
inline constexpr auto& FEFMT_formatString = FEFMT_format<std::string_view>;
inline constexpr auto& FEFMT_formatStringString = FEFMT_format<std::string_view, std::string_view>;
inline constexpr auto& FEFMT_formatStringIntInt = FEFMT_format<std::string_view, std::int32_t, std::int32_t>;
inline constexpr auto& FEFMT_formatCStr = FEFMT_format<std::string_view>;
inline constexpr auto& FEFMT_formatCStrString = FEFMT_format<std::string_view, std::string_view>;
inline constexpr auto& FEFMT_formatCStr3 = FEFMT_format<std::string_view, std::string_view, std::string_view>;
