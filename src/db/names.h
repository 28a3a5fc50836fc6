// Names of players: how they are shown, ordered and typed.
#pragma once

#include "db/derived.h"

// "J Surname", unless a short name or pseudonym is given. Queries read it as "_name".
System::VornString FE_playerDisplayName(const DB::Record& player);

// The order of names in lists: by signed bytes, so that "É" comes before "A"; a shorter one first.
bool FE_stringLess(std::string_view a, std::string_view b);

// Names that people type have up to 64 characters. Returns the new length.
std::size_t FE_appendNameChar(std::string& name, char character);
