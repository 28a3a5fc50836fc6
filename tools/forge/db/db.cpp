// Makes the game's databases from content/db and content/text: the world, the menus' tables and the texts, a
// file a language.

#include "forge/db/db_source.h"
#include "forge/forge.h"

#include <filesystem>

namespace Forge
{

// Prefixes for paths below the project's root; rowsOf builds on kFolder with no separator of its
// own, so the closing slash must stay.
static constexpr std::string_view kFolder = "content/db/", kTexts = "content/text/";
static const std::string kEnglish = "content/text/english.txt";

static SourceFile readSource(const Place& place, const std::string& name)
{
    return {name, place.readText(name)};
}

// A table's rows come from its own CSV unless the schema names a text for them: table "players" of
// database "main" gives content/db/main/players.csv.
static std::string rowsOf(const TableSchema& table)
{
    return table.lines.empty() ? std::string(kFolder) + table.database + "/" + table.name + ".csv"
                               : table.lines;
}

static DB::Records readTable(const Place& place, const TableSchema& table, Faults& faults)
{
    const std::string name = rowsOf(table);
    // A table without a file is no fault. It goes into the database with its columns and no rows.
    if (!std::filesystem::exists(place.sourcePath(name)))
        return {.columns = table.columns};
    return (table.lines.empty() ? readRows : readLines)(table, readSource(place, name), faults);
}

// Finds CSV files that no table would read, such as one with a misspelt name, which readTable
// would otherwise pass over as an absent file.
static void checkFolder(const Place& place, std::span<const TableSchema> tables, Faults& faults)
{
    for (const std::string& name : place.list(kFolder, ".csv"))
        if (std::ranges::find(tables, name, rowsOf) == tables.end())
            faults.push_back(name + ": content/db/schema.txt has no such table");
}

// Only English is checked, because readLanguages fills the gaps of the other languages from it.
static void checkTextIds(const Place& place, const LanguageSource& english, Faults& faults)
{
    std::map<std::int32_t, std::string> places;
    for (const std::string ending : {".h", ".cpp"})
        for (const std::string& name : place.list("src", ending))
            findTextIds(readSource(place, name), places);
    for (const auto& [id, where] : places)
        if (!english.texts.contains(id))
            faults.push_back(where + ": " + kEnglish + " has no text " + std::to_string(id));
}

static std::vector<LanguageSource> readLanguages(const Place& place, Faults& faults)
{
    std::vector<LanguageSource> languages;
    LanguageSource english;
    for (const std::string& name : place.list(kTexts, ".txt"))
    {
        languages.push_back(readLanguage(readSource(place, name), faults));
        if (name == kEnglish)
            english = languages.back();
    }
    // Must see English as it was read. If english.txt is absent, english stays empty and each id
    // found in the code becomes a fault.
    checkTextIds(place, english, faults);
    // Inserting a range into a map leaves existing keys alone, so a translation is kept and only
    // missing ids are added.
    for (LanguageSource& language : languages) // what one lacks is taken from English
        language.texts.insert(english.texts.begin(), english.texts.end());
    return languages;
}

// Fills cells by position, number first and string second, which relies on the column order that
// readSchema makes. Rows come out by rising id, as the map is sorted.
static DB::Records languageRows(const TableSchema& table, const LanguageSource& language)
{
    DB::Records records{.columns = table.columns};
    for (const auto& [id, text] : language.texts)
    {
        const std::uint32_t row = records.AddRow();
        records.Cell(row, 0) = std::uint32_t(id);
        records.Cell(row, 1) = records.AddText(text);
    }
    return records;
}

static void throwFaults(const Faults& faults)
{
    // Limits the messages, because a wrong column gives one for every row.
    static constexpr std::size_t kMost = 30;
    // Each message starts with a line break, so an empty string means that there were no faults.
    // With 42 faults, 30 are shown, then "and 12 more".
    std::string all;
    for (std::size_t i = 0; i < faults.size() && i < kMost; ++i)
        all += "\n" + faults[i];
    if (faults.size() > kMost)
        all += "\nand " + std::to_string(faults.size() - kMost) + " more";
    if (!all.empty())
        throw Error(all);
}

// Gathers as many faults as it can before it stops, so that one run shows them together.
static void build(const Place& place)
{
    Faults faults;
    const std::vector<TableSchema> tables = readSchema(readSource(place, "content/db/schema.txt"), faults);
    // Stops here already, since rows checked against a faulty schema would only give misleading
    // faults.
    throwFaults(faults);

    checkFolder(place, tables, faults);
    const std::vector<LanguageSource> languages = readLanguages(place, faults);
    // Keyed by the file name to write. A table of the "language" database goes into one database
    // for each language, named by its code; the others go into the database they are declared in,
    // in schema order.
    std::map<std::string, std::vector<DB::TableFile>> databases;
    for (const TableSchema& table : tables)
        if (table.database != "language")
            databases[table.database].push_back({table.name, table.spare, readTable(place, table, faults)});
        else
            for (const LanguageSource& language : languages)
                databases[language.code].push_back({table.name, table.spare, languageRows(table, language)});
    // Comes before the first write, so faulty sources leave the databases as they were.
    throwFaults(faults);

    for (const auto& [name, content] : databases)
        place.write("data/cmn/fe/" + name + ".db", DB::WriteDatabase(content));
}

// "src" is among the sources because checkTextIds looks for text ids in the code.
static const Format kDatabases = {
    .name = "db",
    .summary = "the world, the menus' tables and the texts",
    .sources = {"content/db", "content/text", "content/formations", "src"},
    .build = build,
    .command = nullptr,
};
static const Registration kRegistered(kDatabases);

} // namespace Forge
