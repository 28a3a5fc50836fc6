// Fields that no table holds but that are read like columns: a player's age, a team's name. Their names begin
// with "_". Parts of the game above the database add those that only they can compute.
#pragma once

#include "db/table.h"

namespace DB
{

// A row of one table.
struct Record
{
    const Table& table;
    std::uint32_t row;

    std::int32_t Int(std::string_view column) const; // 0 when the table lacks the column
    std::string_view Text(std::string_view column) const;
};
// The first with that key. Nothing, without a message, when table, column or row is missing.
std::optional<Record> FindRecord(std::string_view table, std::string_view key, std::int32_t value);

struct DerivedField
{
    std::string_view name;   // "_age"
    std::string_view column; // it is computed from the first joined table that has this one
    // One of them.
    std::int32_t (*number)(const Record&) = nullptr;
    System::VornString (*text)(const Record&) = nullptr;
};

// Takes the place of one with the same name.
void RegisterDerivedField(const DerivedField& field);
const DerivedField* FindDerivedField(std::string_view name); // null when there is none

std::int32_t GetDerivedIntField(const DerivedField& field, const Record& record); // 0 for a text
System::VornString GetDerivedStringField(const DerivedField& field, const Record& record);

} // namespace DB
