// Queries.
//
//     const DB::RowSet1 team = DB::Select("teams", DB::Condition("teamid", id));
//
//     DB::RowSet2 squad =
//         DB::Query2::Run({DB::Join::inner, {"teamplayerlinks", {"teamid", id}}, {"players"}});
//     squad.SortBy(DB::RowSet::Order::lowestFirst, "position");
//     for (std::size_t row = 0; row < squad.Count(); ++row)
//         … squad.GetStringByName(row, "_name") …
//
// The result has the order of the first table. Tables are joined by the first column of the new table whose
// name an earlier table also has.
#pragma once

#include "db/row_test.h"

namespace DB
{

// Columns of a table that must equal these numbers. If one of them is a key column, its index finds the rows.
class Condition
{
public:
    struct Link
    {
        std::string field;
        std::int32_t value;
    };

    Condition() = default; // accepts every row
    Condition(std::string_view field, std::int32_t value) : m_links{{std::string(field), value}} {}

    Condition& And(std::string_view field, std::int32_t value)
    {
        m_links.push_back({std::string(field), value});
        return *this;
    }
    const std::vector<Link>& Links() const { return m_links; }

private:
    std::vector<Link> m_links;
};

struct Selection
{
    std::string table;
    Condition condition;

    static Selection Make(const Condition& condition, std::string_view table)
    {
        return {std::string(table), condition};
    }
    static Selection AllRows(std::string_view table) { return Make({}, table); }
};

// Returns the rows in the table's order. If the table lacks a column of the condition, logs a message and
// returns none.
std::vector<std::uint32_t> FindRows(const Table& table, const Condition& condition);

enum class Join
{
    inner, // drops rows without a partner
    outer  // keeps them; the partner's fields are null
};

// A query: rows of one table, and up to three tables joined to them.
struct QueryArgs
{
    Join join;
    Selection from;
    std::vector<std::string> joined;
};
inline QueryArgs Query1Arg(Join join, Selection from, std::string_view table)
{
    return {join, std::move(from), {std::string(table)}};
}
template<Join join, class... Names>
QueryArgs JoinTables(Selection from, Names... tables)
{
    return {join, std::move(from), {std::string(tables)...}};
}
using Name = std::string_view;
inline constexpr auto& MakeQuery2Args = JoinTables<Join::inner, Name, Name>;
inline constexpr auto& MakeQuery2ArgsForm1 = JoinTables<Join::outer, Name, Name>;
inline constexpr auto& MakeQuery3Args = JoinTables<Join::inner, Name, Name, Name>;
inline constexpr auto& MakeQuery3ArgsForm1 = JoinTables<Join::outer, Name, Name, Name>;

// The result is empty, and a message is logged, if a table doesn't exist.
RowSet RunQuery(const QueryArgs& query, const RowTest& test = {});

struct Query1
{
    static RowSet1 Run(Selection selection, const RowTest& test = {})
    {
        return RunQuery({Join::inner, std::move(selection), {}}, test);
    }
};
struct Query2
{
    static RowSet2 Run(const QueryArgs& query, const RowTest& test = {}) { return RunQuery(query, test); }
};
using Query3 = Query2;
using Query4 = Query2;

inline RowSet1 Select(Selection selection, const RowTest& test = {})
{
    return Query1::Run(std::move(selection), test);
}
inline RowSet1 Select(std::string_view table, const Condition& condition)
{
    return Select(Selection::Make(condition, table));
}
RowSet1 SelectSorted(Selection selection, std::string_view field); // lowest first
inline RowSet1 SelectSorted(std::string_view table, std::string_view field)
{
    return SelectSorted(Selection::AllRows(table), field);
}

} // namespace DB
