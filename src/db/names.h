// Names of players: how they are shown, ordered and typed.
#pragma once

#include "db/row_set.h"

// Returns the short name or pseudonym if the player has one, otherwise "J Surname". Queries read it as
// "_name".
System::VornString FE_playerDisplayName(const DB::Record& player);
// The same for a row of a query whose first, second or third table is that of the players.
inline System::VornString FE_playerDisplayName1(const DB::RowSet& rows, std::size_t row)
{
    return rows.GetStringByName(row, "_name");
}
inline constexpr auto& FE_playerDisplayName2 = FE_playerDisplayName1;
inline constexpr auto& FE_playerDisplayName3 = FE_playerDisplayName1;

// Orders lists of names: compares signed bytes, so that "É" comes before "A". Of two names with the same
// beginning, the shorter one comes first.
bool FE_stringLess(std::string_view a, std::string_view b);
// Returns the letter of the English alphabet that is closest to a Latin letter: "O" for "Ö" and "s" for "ß".
// ASCII characters stay as they are; all others become "~", which comes after the letters.
char FE_plainLetter(char32_t character);
// Orders lists of teams and countries: alphabetically, ignoring case and accents.
bool FE_lettersLess(std::string_view a, std::string_view b);
inline bool FE_stringEquals(std::string_view a, std::string_view b)
{
    return a == b;
}

// Appends the character if the name has fewer than 64. Returns the new length.
std::size_t FE_appendNameChar(std::string& name, char character);
inline void FE_wideAppendRange(WideString& text, std::u16string_view range, std::size_t position)
{
    text.insert(position, range);
}
