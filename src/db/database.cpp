/*
 * Holds all tables in one map by name and fills them from database files. LoadDatabase() is the
 * way in for file contents: it parses them completely, then opens each table in place. Start-up
 * loads the two databases named in the settings first and the English texts after them.
 */
#include "db/database.h"

#include "db/db_file.h"
#include "file/files.h"
#include "shell/moments.h"
#include "system/print.h"
#include "system/settings.h"

namespace DB
{

// A table is never removed or moved until the program ends, because row sets hold pointers to it.
static System::HASHTABLE<std::unique_ptr<Table>>& Tables()
{
    static System::HASHTABLE<std::unique_ptr<Table>> all;
    return all;
}

Table* FindNamedEntry(std::string_view name)
{
    const auto found = Tables().find(name);
    return found == Tables().end() ? nullptr : found->second.get();
}

Table& OpenTable(std::string_view name)
{
    Table* table = FindNamedEntry(name);
    if (!table)
        ERROR_report("DB::OpenTable - no database has the table %.*s\n", int(name.size()), name.data());
    // ERROR_report() ends the program, so the pointer is not null here.
    return *table;
}

bool LoadDatabase(std::span<const std::byte> file, std::string_view source)
{
    // The whole file is parsed before the first table is touched, which is why a damaged one
    // changes nothing.
    std::optional<std::vector<TableFile>> tables = ReadDatabase(file);
    if (!tables)
    {
        PRINT_message("DB::LoadDatabase - %.*s is damaged\n", int(source.size()), source.data());
        return false;
    }
    for (TableFile& from : *tables)
    {
        // A new name gives an empty entry, which is filled below. For a known name the Table
        // object stays and only its contents change, so pointers to it remain valid.
        std::unique_ptr<Table>& table = Tables()[from.name];
        if (!table)
            table = std::make_unique<Table>(from.name);
        table->Open(std::move(from.records), from.spare, source);
    }
    return true;
}

static bool LoadFile(std::string_view path)
{
    const auto file = FILE_readtext(path);
    if (!file)
        PRINT_message("DB::LoadDatabase - %.*s cannot be read\n", int(path.size()), path.data());
    return file && LoadDatabase(std::as_bytes(std::span(*file)), path);
}

void LoadFrontEndDatabases()
{
    for (const char* path : {VAR_getstring("DB_NAME"), VAR_getstring("GUI_DB_NAME")})
        if (!path || !LoadFile(path))
            ERROR_report("DB::LoadFrontEndDatabases - the game's database is missing\n");
}

bool SetLanguageDatabase(std::string_view path)
{
    const Table* language = FindNamedEntry("language");
    // If the language table already came from this path, no file is read.
    return (language && language->Source() == path) || LoadFile(path);
}

// The first call ends the program if a database is missing. The second only returns false, so the
// game starts even without the language file.
static const ShellStep kStart(StartUp::database, "database",
                              []
                              {
                                  LoadFrontEndDatabases();
                                  SetLanguageDatabase("data/cmn/fe/eng.db");
                              });

std::vector<Table*> AllTables()
{
    std::vector<Table*> all;
    for (const auto& [name, table] : Tables())
        all.push_back(table.get());
    // Sorts the pointers by the names of their tables, not by address.
    std::ranges::sort(all, {}, &Table::Name);
    return all;
}

void ResetAllTables()
{
    for (Table* table : AllTables())
        table->ResetToFile();
}

} // namespace DB
