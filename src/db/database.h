// The game's databases: the main one with teams, players and competitions, the menus' own, and the texts of
// one language. No two of them have a table of the same name, so a table is found by its name alone. Main
// thread only.
#pragma once

#include "db/table.h"

namespace DB
{

// Loads the files that the settings DB_NAME and GUI_DB_NAME name. Ends the program if that fails.
void LoadFrontEndDatabases();
// Loads the texts of a language. If the file is missing or damaged, the call logs a message, returns false
// and keeps the old language.
bool SetLanguageDatabase(std::string_view path);
// Adds the tables of a database file, replacing those of the same names. If the file is damaged, the call
// logs a message with the source's name, returns false and changes nothing.
bool LoadDatabase(std::span<const std::byte> file, std::string_view source);

Table* FindNamedEntry(std::string_view name); // null if there is none
// Ends the program if the table is missing, so it is only for names written in the code.
Table& OpenTable(std::string_view name);

std::vector<Table*> AllTables(); // sorted by name

void ResetAllTables(); // gives all tables the contents of their files again

} // namespace DB
