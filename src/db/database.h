// The game's databases: the main one with the world, the menus' own, and the texts of one language. No two
// have a table of the same name, so tables are simply asked for. Main thread only.
#pragma once

#include "db/table.h"

namespace DB
{

// DB_NAME and GUI_DB_NAME. The program cannot do without them.
void LoadFrontEndDatabases();
// False, with a message, when the file is missing or damaged: the language stays.
bool SetLanguageDatabase(std::string_view path);
// The tables of one file, in place of those with the same names. False, with a message that names the source,
// when it is damaged: nothing changes.
bool LoadDatabase(std::span<const std::byte> file, std::string_view source);

Table* FindNamedEntry(std::string_view name); // null when there is none
Table& OpenTable(std::string_view name);      // for names that code writes out: ends the program when missing

std::vector<Table*> AllTables(); // by name

void ResetAllTables(); // back to the contents of their files

} // namespace DB
