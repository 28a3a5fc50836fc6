// Writing to the database.
//
//     DB::FieldRef::FromKeyedTable("playerstats", DB::Condition("playerid", id))
//         .Apply({DB::ColumnSet("fatigue", 20), DB::ColumnAdd("goals", 1)});
//
// A step for a field that is missing or no whole number does nothing, and a condition with one matches no
// row; both say so in the log. Numbers stop at the least and greatest that the column holds.
#pragma once

#include "db/select.h"

namespace DB
{

struct ColumnStep
{
    std::string_view column;
    enum class Kind
    {
        set,
        add,
        subtract
    } kind;
    std::int32_t amount;
};
inline ColumnStep ColumnSet(std::string_view column, std::int32_t value)
{
    return {column, ColumnStep::Kind::set, value};
}
inline ColumnStep ColumnAdd(std::string_view column, std::int32_t amount)
{
    return {column, ColumnStep::Kind::add, amount};
}
// Never below 0: fatigue and days out run down to it.
inline ColumnStep ColumnSubtract(std::string_view column, std::int32_t amount)
{
    return {column, ColumnStep::Kind::subtract, amount};
}

// The rows that match a condition.
class FieldRef
{
public:
    static FieldRef FromTable(std::string_view table, const Condition& condition, const RowTest& test = {});
    // A key without a row gets one, its other columns 0.
    static FieldRef FromKeyedTable(std::string_view table, const Condition& key);

    // Nothing, with a message, when the table was reset since.
    void Apply(std::initializer_list<ColumnStep> steps) const;

private:
    FieldRef(Table& table, std::vector<std::uint32_t> rows)
        : m_table(table), m_generation(table.Generation()), m_rows(std::move(rows))
    {
    }

    Table& m_table;
    std::uint32_t m_generation;
    std::vector<std::uint32_t> m_rows;
};

void DeleteRows(std::string_view table, const Condition& condition);
// Multiplies the field: -1 takes players out of their squad.
void UpdateWhere(std::string_view table, const RowTest& test, std::string_view field, std::int32_t factor);

} // namespace DB
