// The game's world as people write it: the tables' description, their rows, the texts. content/db/README.md
// shows the formats by example.
#pragma once

#include "db/db_file.h"

#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace Forge
{

struct SourceFile
{
    std::string name, text;
};

// All that is wrong, a line each: "content/db/main/players.csv:12: height: 300 is not within 0..255".
using Faults = std::vector<std::string>;

struct TableSchema
{
    std::string database, name;
    std::string lines; // the text whose lines are the rows, if any
    std::uint32_t spare = 0;
    std::vector<DB::Column> columns; // words, then bits, floats and texts
};
std::vector<TableSchema> readSchema(const SourceFile& file, Faults& faults);

DB::Records readRows(const TableSchema& table, const SourceFile& file, Faults& faults);
DB::Records readLines(const TableSchema& table, const SourceFile& file, Faults& faults);

struct LanguageSource
{
    std::string code; // three letters
    std::map<std::int32_t, std::string> texts;
};
LanguageSource readLanguage(const SourceFile& file, Faults& faults);

// The texts that code names, TextId{9087}, each with its first place.
void findTextIds(const SourceFile& file, std::map<std::int32_t, std::string>& places);

} // namespace Forge
