/*
 * Changes chosen rows of a table. A FieldRef fixes a list of row numbers, found by condition and
 * test or by key, and Apply later writes its steps to them through Table::WriteIntColumn, which
 * limits the values. Since the numbers are kept between the two calls, Apply compares the table's
 * generation first. DeleteRows and UpdateWhere find and change their rows within one call.
 */
#include "db/update.h"

#include "db/database.h"
#include "system/print.h"

namespace DB
{

// Only integer columns qualify, as WriteIntColumn would store an integer's bits in a float's cell.
// GetColumn has already logged a missing column.
static std::size_t FindWritable(const Table& table, std::string_view name)
{
    const std::size_t column = table.GetColumn(name);
    if (column == kNoColumn || table.Columns()[column].IsInteger())
        return column;
    PRINT_message("DB::FieldRef::Apply - %.*s holds no whole numbers\n", int(name.size()), name.data());
    return kNoColumn;
}

// Returns the rows that fulfil both, or none if the table lacks a field of the test.
static std::vector<std::uint32_t> FindAccepted(const Table& table, const Condition& condition,
                                               const RowTest& test)
{
    const Table* const tables[] = {&table};
    const BoundRowTest accepted(test, tables);
    std::vector<std::uint32_t> rows = FindRows(table, condition);
    // With a single table, one row number is all that the test needs, so the address of the number
    // will do.
    std::erase_if(rows, [&](std::uint32_t row) { return !accepted.IsComplete() || !accepted.Accepts(&row); });
    return rows;
}

FieldRef FieldRef::FromTable(std::string_view name, const Condition& condition, const RowTest& test)
{
    Table& table = OpenTable(name);
    return {table, FindAccepted(table, condition, test)};
}

FieldRef FieldRef::FromKeyedTable(std::string_view name, const Condition& key)
{
    Table& table = OpenTable(name);
    std::vector<std::uint32_t> rows = FindRows(table, key);
    const auto& links = key.Links();
    // No rows can mean no match or a missing key column. Only the first may add a row; in the
    // other case there would be no column to write the key to.
    if (!rows.empty() ||
        std::any_of(links.begin(), links.end(),
                    [&](const Condition::Link& link) { return table.FindColumn(link.field) == kNoColumn; }))
        return {table, std::move(rows)};
    if (!table.HasRoom(1))
    {
        PRINT_message("DB::FieldRef::FromKeyedTable - %s is full\n", table.Name().c_str());
        return {table, {}};
    }
    const std::uint32_t row = table.AddRow();
    for (const Condition::Link& link : links)
        table.WriteIntColumn(row, table.FindColumn(link.field), link.value);
    return {table, {row}};
}

// Works in 64 bits, so 2147483647 + 1 doesn't overflow and is limited only when written.
// Subtracting stops at 0 even in columns that can hold negative numbers: 3 - 5 gives 0.
static std::int64_t Step(std::int64_t now, const ColumnStep& step)
{
    switch (step.kind)
    {
    case ColumnStep::Kind::add:
        return now + step.amount;
    case ColumnStep::Kind::subtract:
        return std::max<std::int64_t>(now - step.amount, 0);
    default:
        return step.amount;
    }
}

void FieldRef::Apply(std::initializer_list<ColumnStep> steps) const
{
    if (m_generation != m_table.Generation())
    {
        PRINT_message("DB::FieldRef::Apply - the rows of %s are gone: ask again\n", m_table.Name().c_str());
        return;
    }
    // Steps run in order, each over all rows, so a later one sees the result of an earlier one:
    // setting 20 and then adding 1 gives 21.
    for (const ColumnStep& step : steps)
        if (const std::size_t column = FindWritable(m_table, step.column); column != kNoColumn)
            for (const std::uint32_t row : m_rows)
                m_table.WriteIntColumn(row, column, Step(m_table.ReadIntColumn(row, column), step));
}

void DeleteRows(std::string_view name, const Condition& condition)
{
    Table& table = OpenTable(name);
    // FindRows returns the numbers in the rising order that RemoveRows requires. An empty
    // condition removes all rows, one on a missing column none.
    table.RemoveRows(FindRows(table, condition));
}

void UpdateWhere(std::string_view name, const RowTest& test, std::string_view field, std::int32_t factor)
{
    Table& table = OpenTable(name);
    // The rows are collected before the first write, so changing a field that the test reads
    // doesn't alter the choice. The product is formed in 64 bits and limited when written.
    if (const std::size_t column = FindWritable(table, field); column != kNoColumn)
        for (const std::uint32_t row : FindAccepted(table, {}, test))
            table.WriteIntColumn(row, column, std::int64_t(table.ReadIntColumn(row, column)) * factor);
}

} // namespace DB
