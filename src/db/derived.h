// Derived fields: values that no table stores but that queries read like columns, such as a player's age or a
// team's name. Their names begin with "_". Higher layers register the ones that only they can compute.
#pragma once

#include "db/table.h"

namespace DB
{

// A row of one table.
struct Record
{
    const Table& table;
    std::uint32_t row;

    std::int32_t Int(std::string_view column) const; // 0 if the table has no such column
    std::string_view Text(std::string_view column) const;
};
// Returns the first row whose column `key` has this value. Returns nothing, without a message, if there is no
// such table, column or row.
std::optional<Record> FindRecord(std::string_view table, std::string_view key, std::int32_t value);

struct DerivedField
{
    std::string_view name;   // "_age"
    std::string_view column; // The field is computed from the first joined table that has this column.
    // Each field has either a `number` or a `text` function.
    std::int32_t (*number)(const Record&) = nullptr;
    System::VornString (*text)(const Record&) = nullptr;
};

// Replaces a field of the same name.
void RegisterDerivedField(const DerivedField& field);
const DerivedField* FindDerivedField(std::string_view name); // null if there is none

std::int32_t GetDerivedIntField(const DerivedField& field, const Record& record); // 0 for a field with a text
System::VornString GetDerivedStringField(const DerivedField& field, const Record& record);

} // namespace DB
