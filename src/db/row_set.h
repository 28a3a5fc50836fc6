// The result of a query: rows of one to four joined tables, whose fields are read by name.
//
// A result becomes invalid when one of its tables is reset, loaded or loses rows. It then has no rows, and
// using it logs a message. Reading past the last row gives 0 and empty texts.
#pragma once

#include "db/derived.h"

namespace DB
{

enum class Field : std::uint32_t; // a column's number, counted through all tables of the result

// Where a field is found in joined tables.
struct FieldPlace
{
    std::size_t table = 0, column = 0;
    const DerivedField* derived = nullptr; // if set, the field is computed by this, not read from the column
};
std::optional<FieldPlace> FindField(std::span<const Table* const> tables, std::string_view name);
// `rows` has one row number for each table. kNoRow, which an outer join leaves where it found no partner,
// reads as 0.
std::int32_t ReadInt(std::span<const Table* const> tables, const std::uint32_t* rows,
                     const FieldPlace& place);

class RowSet
{
public:
    RowSet() = default;
    // `rows` has one row number for each table, for one joined row after the other.
    RowSet(std::vector<const Table*> tables, std::vector<std::uint32_t> rows);

    std::size_t Count() const;

    // Looks a field up once, for loops over many rows. If no table has it, logs a message and returns the
    // first field.
    Field FieldIndex(std::string_view name) const;
    std::int32_t GetInt(std::size_t row, Field field) const;
    System::VornString GetString(std::size_t row, Field field) const; // converts numbers to text
    // Whether the field belongs to a table in which the outer join found no partner.
    bool IsNull(std::size_t row, Field field) const;

    // These also read derived fields (derived.h). For an unknown name they log a message and return 0 or an
    // empty text.
    std::int32_t GetIntByName(std::size_t row, std::string_view name) const;
    float GetValueByName(std::size_t row, std::string_view name) const;
    System::VornString GetStringByName(std::size_t row, std::string_view name) const;
    std::int32_t GetFirstIntByName(std::string_view name) const { return GetIntByName(0, name); }
    System::VornString GetFirstStringByName(std::string_view name) const { return GetStringByName(0, name); }

    enum class Order
    {
        lowestFirst,
        highestFirst
    };
    void SortBy(Order order, std::string_view name);
    // compare(a, b) returns a negative number if row a comes first, and 0 for equals. Meanwhile it can read
    // the rows in their old order.
    void sortRows(const std::function<int(std::size_t a, std::size_t b)>& compare);

private:
    const std::uint32_t* Row(std::size_t row) const; // null if there is no such row
    FieldPlace PlaceOf(Field field) const;
    std::optional<FieldPlace> Find(std::string_view name) const; // logs a message if there is none

    std::vector<const Table*> m_tables;
    std::vector<std::uint32_t> m_generations, m_rows;
};
using RowSet1 = RowSet;
using RowSet2 = RowSet;
using RowSet3 = RowSet;
using RowSet4 = RowSet;

} // namespace DB
