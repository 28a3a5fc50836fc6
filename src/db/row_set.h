// What a query answers: rows of one to four joined tables, read by the names of their fields.
//
// A set whose table was reset, loaded or had rows removed since is empty, and says so in the log. Reading
// behind the last row gives 0 and empty texts.
#pragma once

#include "db/derived.h"

namespace DB
{

enum class Field : std::uint32_t; // a column, counted over all tables of the set

// Where a name leads in joined tables.
struct FieldPlace
{
    std::size_t table = 0, column = 0;
    const DerivedField* derived = nullptr; // in place of the column
};
std::optional<FieldPlace> FindField(std::span<const Table* const> tables, std::string_view name);
// `rows` has a row a table, kNoRow where an outer join found none: that reads 0.
std::int32_t ReadInt(std::span<const Table* const> tables, const std::uint32_t* rows,
                     const FieldPlace& place);

class RowSet
{
public:
    RowSet() = default;
    // `rows` has a row a table, one joined row after the other.
    RowSet(std::vector<const Table*> tables, std::vector<std::uint32_t> rows);

    std::size_t Count() const;

    // For loops over many rows. The first field, with a message, when no table has the name.
    Field FieldIndex(std::string_view name) const;
    std::int32_t GetInt(std::size_t row, Field field) const;
    System::VornString GetString(std::size_t row, Field field) const; // of any kind
    bool IsNull(std::size_t row, Field field) const; // an outer join found no partner, which would have it

    // Derived fields too. Without such a field 0 or an empty text, and a message.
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
    // compare(a, b) is below 0 when row a comes first, 0 for equals; it reads the set as it was.
    void sortRows(const std::function<int(std::size_t a, std::size_t b)>& compare);

private:
    const std::uint32_t* Row(std::size_t row) const; // null behind the last
    FieldPlace PlaceOf(Field field) const;
    std::optional<FieldPlace> Find(std::string_view name) const; // with a message

    std::vector<const Table*> m_tables;
    std::vector<std::uint32_t> m_generations, m_rows;
};
using RowSet1 = RowSet;
using RowSet2 = RowSet;
using RowSet3 = RowSet;
using RowSet4 = RowSet;

} // namespace DB
