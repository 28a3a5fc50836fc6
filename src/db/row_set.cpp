#include "db/row_set.h"

#include "db/names.h"
#include "db/order.h"
#include "system/print.h"

#include <numeric>

namespace DB
{

std::optional<FieldPlace> FindField(std::span<const Table* const> tables, std::string_view name)
{
    const DerivedField* derived = name.starts_with('_') ? FindDerivedField(name) : nullptr;
    if (name.starts_with('_') && !derived)
        return std::nullopt;
    const std::string_view wanted = derived ? derived->column : name;
    for (std::size_t table = 0; table < tables.size(); ++table)
        if (const std::size_t column = tables[table]->FindColumn(wanted); column != kNoColumn)
            return FieldPlace{table, column, derived};
    return std::nullopt;
}

std::int32_t ReadInt(std::span<const Table* const> tables, const std::uint32_t* rows, const FieldPlace& place)
{
    const std::uint32_t row = rows[place.table];
    if (row == kNoRow)
        return 0;
    const Table& table = *tables[place.table];
    return place.derived ? GetDerivedIntField(*place.derived, {table, row})
                         : table.ReadIntColumn(row, place.column);
}

static System::VornString ReadText(const Table& table, std::uint32_t row, const FieldPlace& place)
{
    if (row == kNoRow)
        return {};
    return place.derived ? GetDerivedStringField(*place.derived, {table, row})
                         : table.ColumnValueText(row, place.column);
}

RowSet::RowSet(std::vector<const Table*> tables, std::vector<std::uint32_t> rows)
    : m_tables(std::move(tables)), m_rows(std::move(rows))
{
    for (const Table* table : m_tables)
        m_generations.push_back(table->Generation());
}

std::size_t RowSet::Count() const
{
    for (std::size_t i = 0; i < m_tables.size(); ++i)
        if (m_tables[i]->Generation() != m_generations[i])
        {
            PRINT_message("DB::RowSet::Count - the rows of %s are gone: ask again\n",
                          m_tables[i]->Name().c_str());
            return 0;
        }
    return m_tables.empty() ? 0 : m_rows.size() / m_tables.size();
}

const std::uint32_t* RowSet::Row(std::size_t row) const
{
    return row < Count() ? &m_rows[row * m_tables.size()] : nullptr;
}

std::optional<FieldPlace> RowSet::Find(std::string_view name) const
{
    const std::optional<FieldPlace> place = FindField(m_tables, name);
    if (!place)
        PRINT_message("Attribute: %.*s not found\n", int(name.size()), name.data());
    return place;
}

Field RowSet::FieldIndex(std::string_view name) const
{
    const FieldPlace place = Find(name).value_or(FieldPlace());
    std::size_t field = place.column;
    for (std::size_t table = 0; table < place.table; ++table)
        field += m_tables[table]->Columns().size();
    return Field(field);
}

FieldPlace RowSet::PlaceOf(Field field) const
{
    FieldPlace place{0, std::size_t(field)};
    while (place.column >= m_tables[place.table]->Columns().size())
        place.column -= m_tables[place.table++]->Columns().size();
    return place;
}

std::int32_t RowSet::GetInt(std::size_t row, Field field) const
{
    const std::uint32_t* rows = Row(row);
    return rows ? ReadInt(m_tables, rows, PlaceOf(field)) : 0;
}

System::VornString RowSet::GetString(std::size_t row, Field field) const
{
    const std::uint32_t* rows = Row(row);
    if (!rows)
        return {};
    const FieldPlace place = PlaceOf(field);
    return ReadText(*m_tables[place.table], rows[place.table], place);
}

bool RowSet::IsNull(std::size_t row, Field field) const
{
    const std::uint32_t* rows = Row(row);
    return !rows || rows[PlaceOf(field).table] == kNoRow;
}

std::int32_t RowSet::GetIntByName(std::size_t row, std::string_view name) const
{
    const std::uint32_t* rows = Row(row);
    const std::optional<FieldPlace> place = rows ? Find(name) : std::nullopt;
    return place ? ReadInt(m_tables, rows, *place) : 0;
}

float RowSet::GetValueByName(std::size_t row, std::string_view name) const
{
    const std::uint32_t* rows = Row(row);
    const std::optional<FieldPlace> place = rows ? Find(name) : std::nullopt;
    if (!place || rows[place->table] == kNoRow)
        return 0;
    return place->derived ? float(ReadInt(m_tables, rows, *place))
                          : m_tables[place->table]->ReadFloatColumn(rows[place->table], place->column);
}

System::VornString RowSet::GetStringByName(std::size_t row, std::string_view name) const
{
    const std::uint32_t* rows = Row(row);
    const std::optional<FieldPlace> place = rows ? Find(name) : std::nullopt;
    return place ? ReadText(*m_tables[place->table], rows[place->table], *place) : System::VornString();
}

void RowSet::sortRows(const std::function<int(std::size_t, std::size_t)>& compare)
{
    std::vector<std::size_t> order(Count());
    std::iota(order.begin(), order.end(), 0);
    SortInOrder(std::span(order), compare);

    std::vector<std::uint32_t> rows;
    for (const std::size_t row : order)
        rows.insert(rows.end(), Row(row), Row(row) + m_tables.size());
    m_rows = std::move(rows);
}

// Reads each row's sort key only once.
template<class Key, class Read, class Less>
static void SortByKey(RowSet& set, RowSet::Order order, const Read& read, const Less& less)
{
    std::vector<Key> keys;
    for (std::size_t row = 0; row < set.Count(); ++row)
        keys.push_back(read(row));
    const int first = order == RowSet::Order::lowestFirst ? -1 : 1;
    set.sortRows([&](std::size_t a, std::size_t b)
                 { return less(keys[a], keys[b])   ? first
                          : less(keys[b], keys[a]) ? -first
                                                   : 0; });
}

void RowSet::SortBy(Order order, std::string_view name)
{
    const std::optional<FieldPlace> place = Count() > 1 ? Find(name) : std::nullopt;
    if (!place)
        return;
    const Column& column = m_tables[place->table]->Columns()[place->column];
    const bool isText = place->derived ? place->derived->text != nullptr : column.kind == ColumnKind::text;
    // These texts are in the user's language, and sorted by its letters.
    constexpr std::string_view kTeamNames = "_teamname";
    const bool isFloat = !place->derived && column.kind == ColumnKind::floating;
    if (isText)
        SortByKey<std::string>(
            *this, order, [&](std::size_t row) { return GetStringByName(row, name); },
            name.starts_with(kTeamNames) ? FE_lettersLess : FE_stringLess);
    else
        SortByKey<double>(
            *this, order,
            [&](std::size_t row)
            { return isFloat ? double(GetValueByName(row, name)) : GetIntByName(row, name); },
            std::less());
}

} // namespace DB
