// The game's texts in the user's language, which the menus select (SetLanguageDatabase).
//
// Code refers to a text only as TextId{9087}: the build collects these ids from the source files and fails if
// one of them has no text.
#pragma once

#include "db/format.h"

struct TextId
{
    std::int32_t id;
};

namespace DB
{

System::VornString GetLocalizedText(TextId text); // empty if there is none

} // namespace DB

// Returns the text with its placeholders filled (format.h).
template<class... Values>
System::VornString FEFMT_lang(TextId text, Values... values)
{
    return FEFMT_format(DB::GetLocalizedText(text), values...);
}

inline constexpr auto& FEFMT_langInt = FEFMT_lang<std::int32_t>;
inline constexpr auto& FEFMT_langFormat = FEFMT_langInt;
inline constexpr auto& FEFMT_langIntInt = FEFMT_lang<std::int32_t, std::int32_t>;
inline constexpr auto& FEFMT_langInt3 = FEFMT_lang<std::int32_t, std::int32_t, std::int32_t>;
inline constexpr auto& FEFMT_langString = FEFMT_lang<std::string_view>;
inline constexpr auto& FEFMT_langArgs = FEFMT_langString;

namespace DB
{

using Text = std::string_view;
inline constexpr auto& FormatLocalizedText1 = FEFMT_lang<Text>;
inline constexpr auto& FormatLocalizedText2 = FEFMT_lang<Text, Text>;
inline constexpr auto& FormatLocalizedText3 = FEFMT_lang<Text, Text, Text>;
inline constexpr auto& FormatLocalizedText4 = FEFMT_lang<Text, Text, Text, Text>;
inline constexpr auto& FormatLocalizedText5 = FEFMT_lang<Text, Text, Text, Text, Text>;

} // namespace DB
