// Changes rows of the database.
//
//     DB::FieldRef::FromKeyedTable("playerstats", DB::Condition("playerid", id))
//         .Apply({DB::ColumnSet("fatigue", 20), DB::ColumnAdd("goals", 1)});
//
// A step whose column is missing or holds no integers does nothing, and a condition on a missing column
// matches no row; both log a message. Results are limited to the column's range.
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
// The result is at least 0.
inline ColumnStep ColumnSubtract(std::string_view column, std::int32_t amount)
{
    return {column, ColumnStep::Kind::subtract, amount};
}

// The rows that match a condition.
class FieldRef
{
public:
    static FieldRef FromTable(std::string_view table, const Condition& condition, const RowTest& test = {});
    // If no row matches, adds one with the key's values, and 0 in all other columns.
    static FieldRef FromKeyedTable(std::string_view table, const Condition& key);

    // Does nothing but log a message if the table was reset or reloaded after this object was made.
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
// Multiplies the field by the factor. With -1, for example, players leave their squad, because a negative
// team id means none.
void UpdateWhere(std::string_view table, const RowTest& test, std::string_view field, std::int32_t factor);

} // namespace DB
