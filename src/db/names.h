// Names of players: how they are shown, ordered and typed.
#pragma once

#include "db/row_set.h"

// "J Surname", unless a short name or pseudonym is given. Queries read it as "_name".
System::VornString FE_playerDisplayName(const DB::Record& player);
// Of a row that has the players' table among its one, two or three.
inline System::VornString FE_playerDisplayName1(const DB::RowSet& rows, std::size_t row)
{
    return rows.GetStringByName(row, "_name");
}
inline constexpr auto& FE_playerDisplayName2 = FE_playerDisplayName1;
inline constexpr auto& FE_playerDisplayName3 = FE_playerDisplayName1;

// The order of names in lists: by signed bytes, so that "É" comes before "A"; a shorter one first.
bool FE_stringLess(std::string_view a, std::string_view b);
// The order of teams and countries in lists: by letters, whatever their case and accents.
bool FE_lettersLess(std::string_view a, std::string_view b);
inline bool FE_stringEquals(std::string_view a, std::string_view b)
{
    return a == b;
}

// Names that people type have up to 64 characters. Returns the new length.
std::size_t FE_appendNameChar(std::string& name, char character);
inline void FE_wideAppendRange(WideString& text, std::u16string_view range, std::size_t position)
{
    text.insert(position, range);
}
