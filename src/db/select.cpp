/*
 * Runs queries over the database's tables. RunQuery takes the first table's rows from FindRows,
 * widens them by one table at a time in JoinRows, and at the end drops what the row test refuses.
 * Between these steps the rows are one flat list: each run of tables.size() numbers holds one row
 * number per table, in the order of joining. A kNoRow among them stands for the absent partner of
 * an outer join.
 */
#include "db/select.h"

#include "db/database.h"
#include "system/print.h"

namespace DB
{

std::vector<std::uint32_t> FindRows(const Table& table, const Condition& condition)
{
    struct Wanted
    {
        std::size_t column;
        std::int32_t value;
    };
    std::vector<Wanted> wanted;
    for (const Condition::Link& link : condition.Links())
        if (const std::size_t column = table.GetColumn(link.field); column != kNoColumn)
            wanted.push_back({column, link.value});
        else
            return {};

    std::vector<std::uint32_t> rows;
    // Tests all conditions, even the one whose index found the row. Values are compared as
    // integers, so a stored 2.7 matches a condition of 2.
    const auto take = [&](std::uint32_t row)
    {
        if (std::all_of(wanted.begin(), wanted.end(),
                        [&](const Wanted& each)
                        { return table.ReadIntColumn(row, each.column) == each.value; }))
            rows.push_back(row);
    };
    // Only the first condition on a key column chooses the candidates. An empty condition leaves
    // no key, and all_of then accepts each row of the full scan.
    const auto key = std::find_if(wanted.begin(), wanted.end(),
                                  [&](const Wanted& each) { return table.Columns()[each.column].key; });
    if (key == wanted.end())
        for (std::uint32_t row = 0; row < table.Count(); ++row)
            take(row);
    else
        for (std::uint32_t row = table.FindRow(key->column, key->value); row != kNoRow;
             row = table.FindNextRow(key->column, key->value, row))
            take(row);
    return rows;
}

namespace
{

// The pair of columns that connects a joined table with one of the tables before it: rows belong together if
// both have the same value.
struct Link
{
    std::size_t table, column; // in the earlier table
    std::size_t joinedColumn;
};

} // namespace

// The order of the joined table's columns decides which link wins. Other than integer columns are
// passed over because Table::FindRow compares the bits of a cell with the number.
static std::optional<Link> FindLink(std::span<const Table* const> earlier, const Table& joined)
{
    for (std::size_t column = 0; column < joined.Columns().size(); ++column)
        if (joined.Columns()[column].IsInteger())
            if (const auto place = FindField(earlier, joined.GetColumnName(column)))
                return Link{place->table, place->column, column};
    return std::nullopt;
}

// Joins one more table: returns the row numbers of all tables, those of the new one included.
static std::vector<std::uint32_t> JoinRows(std::span<const Table* const> tables,
                                           std::span<const std::uint32_t> rows, const Table& joined,
                                           Join join)
{
    const std::optional<Link> link = FindLink(tables, joined);
    // The query goes on without a link: an inner join then yields nothing, an outer join gives
    // each row a kNoRow partner.
    if (!link)
        PRINT_message("DB::RunQuery - %s shares no field with the tables before it\n", joined.Name().c_str());
    std::vector<std::uint32_t> result;
    // Enough if each row has one partner: 6 numbers from 2 tables are 3 rows, which need 3 * 3 = 9
    // numbers with the third table.
    result.reserve(rows.size() / tables.size() * (tables.size() + 1));
    for (; !rows.empty(); rows = rows.subspan(tables.size()))
    {
        const auto add = [&](std::uint32_t partner)
        {
            result.insert(result.end(), rows.begin(), rows.begin() + std::ptrdiff_t(tables.size()));
            result.push_back(partner);
        };
        std::uint32_t partner = kNoRow;
        // An earlier outer join may have left no row in the linked table; then there is no cell to
        // read and no value to look for.
        if (link && rows[link->table] != kNoRow)
        {
            const std::int32_t value = tables[link->table]->ReadIntColumn(rows[link->table], link->column);
            // Keeps the first match, so that the test after the loop can tell whether there was
            // any. Three matches give three result rows.
            partner = joined.FindRow(link->joinedColumn, value);
            for (std::uint32_t next = partner; next != kNoRow;
                 next = joined.FindNextRow(link->joinedColumn, value, next))
                add(next);
        }
        if (partner == kNoRow && join == Join::outer)
            add(kNoRow);
    }
    return result;
}

static const Table* Find(const std::string& name)
{
    const Table* table = FindNamedEntry(name);
    if (!table)
        PRINT_message("DB::RunQuery - no database has the table %s\n", name.c_str());
    return table;
}

RowSet RunQuery(const QueryArgs& query, const RowTest& test)
{
    std::vector<const Table*> tables = {Find(query.from.table)};
    if (!tables[0])
        return {};
    std::vector<std::uint32_t> rows = FindRows(*tables[0], query.from.condition);
    for (const std::string& name : query.joined)
    {
        const Table* joined = Find(name);
        if (!joined)
            return {};
        // JoinRows takes tables.size() as the width of the rows it receives, so the new table may
        // be appended only after the call.
        rows = JoinRows(tables, rows, *joined, query.join);
        tables.push_back(joined);
    }

    // Bound after the last join, since the test may name fields of any table and works on a span
    // of the finished list.
    const BoundRowTest accepted(test, tables);
    std::size_t kept = 0;
    // Packs the accepted rows in place; kept never overtakes i, so no unread row is overwritten.
    // With two tables and the first of three rows refused, the numbers at 2 and 4 move to 0 and 2,
    // and 4 numbers remain.
    for (std::size_t i = 0; i < rows.size(); i += tables.size())
        if (accepted.Accepts(&rows[i]))
        {
            std::copy_n(rows.begin() + std::ptrdiff_t(i), tables.size(), rows.begin() + std::ptrdiff_t(kept));
            kept += tables.size();
        }
    rows.resize(kept);
    return {std::move(tables), std::move(rows)};
}

RowSet1 SelectSorted(Selection selection, std::string_view field)
{
    RowSet1 rows = Select(std::move(selection));
    rows.SortBy(RowSet::Order::lowestFirst, field);
    return rows;
}

} // namespace DB
