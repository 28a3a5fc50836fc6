/*
 * Keeps a table's cells as 32-bit words and reads, finds, changes and removes its rows. Reads
 * interpret a cell by its column's kind, while lookups go through an index per column, built from
 * the cells on first use. WriteIntColumn and AddRow keep existing indexes up to date. Replace and
 * RemoveRows discard them and raise the generation, because earlier row numbers may then mean
 * other rows.
 */
#include "db/table.h"

#include "system/print.h"

namespace DB
{

void Table::Open(Records records, std::uint32_t spare, std::string_view source)
{
    m_source = source;
    m_columnsByName.clear();
    for (std::size_t i = 0; i < records.columns.size(); ++i)
        m_columnsByName.emplace(records.columns[i].name, i);
    // With 500 rows in the file and 20 spare, the limit is 520. This and the copy for ResetToFile
    // must be taken before the records are moved away.
    m_mostRows = records.count + spare;
    m_file = records;
    Replace(std::move(records));
}

// Opens the copy with the file's contents first and only then puts in the present rows, so that
// ResetToFile works on the copy too. The spare rows are derived back from the limit: 520 - 500 =
// 20.
Table Table::Copy() const
{
    Table copy(m_name);
    copy.Open(m_file, m_mostRows - m_file.count, m_source);
    copy.Replace(m_records);
    return copy;
}

void Table::Replace(Records records)
{
    m_records = std::move(records);
    m_indexes.clear();
    // One empty slot per column, because IndexOf and WriteIntColumn access the list by column
    // number without a check.
    m_indexes.resize(Columns().size());
    ++m_generation;
}

std::size_t Table::FindColumn(std::string_view name) const
{
    const auto found = m_columnsByName.find(name);
    return found == m_columnsByName.end() ? kNoColumn : found->second;
}

std::size_t Table::GetColumn(std::string_view name) const
{
    const std::size_t column = FindColumn(name);
    if (column == kNoColumn)
        PRINT_message("DB::Table::GetColumn - %s has no column %.*s\n", m_name.c_str(), int(name.size()),
                      name.data());
    return column;
}

std::int32_t Table::ReadIntColumn(std::uint32_t row, std::size_t column) const
{
    const Column& kind = Columns()[column];
    return kind.IsInteger() ? std::int32_t(m_records.Cell(row, column))
                            : std::int32_t(ReadFloatColumn(row, column));
}

float Table::ReadFloatColumn(std::uint32_t row, std::size_t column) const
{
    const Column& kind = Columns()[column];
    const std::uint32_t cell = m_records.Cell(row, column);
    // Converting through a signed number keeps a cell of 0xFFFFFFFF at -1. A float's cell holds
    // its bits, which are taken over unchanged.
    return kind.IsInteger()                    ? float(std::int32_t(cell))
           : kind.kind == ColumnKind::floating ? std::bit_cast<float>(cell)
                                               : 0;
}

std::string_view Table::ReadTextColumn(std::uint32_t row, std::size_t column) const
{
    return Columns()[column].kind == ColumnKind::text ? m_records.Text(row, column) : std::string_view();
}

System::VornString Table::ColumnValueText(std::uint32_t row, std::size_t column) const
{
    switch (Columns()[column].kind)
    {
    case ColumnKind::text:
        return std::string(m_records.Text(row, column));
    case ColumnKind::floating:
        return System::VornString::fromFloat(ReadFloatColumn(row, column));
    default:
        return System::VornString::fromInt(ReadIntColumn(row, column));
    }
}

// May replace the index object, even in a const call. FindNextRow therefore doesn't come here, so
// a walk along matching rows stays on the index it began with.
KeyIndex& Table::IndexOf(std::size_t column) const
{
    std::unique_ptr<KeyIndex>& index = m_indexes[column];
    if (!index || index->IsCrowded())
        index = std::make_unique<KeyIndex>(Count(),
                                           [&](std::uint32_t row) { return m_records.Cell(row, column); });
    return *index;
}

std::uint32_t Table::FindRow(std::size_t column, std::int32_t value) const
{
    // The index may offer a row with another value, so the cell decides; if it differs, the search
    // goes on from that row.
    const std::uint32_t row = IndexOf(column).First(std::uint32_t(value));
    return row == kNoRow || m_records.Cell(row, column) == std::uint32_t(value)
               ? row
               : FindNextRow(column, value, row);
}

// Requires an index for the column, so FindRow must have been called on it since the rows were
// last replaced or removed. It moves on before comparing and so doesn't return the row it was
// given.
std::uint32_t Table::FindNextRow(std::size_t column, std::int32_t value, std::uint32_t row) const
{
    const KeyIndex& index = *m_indexes[column];
    do
        row = index.Next(row);
    while (row != kNoRow && m_records.Cell(row, column) != std::uint32_t(value));
    return row;
}

void Table::WriteIntColumn(std::uint32_t row, std::size_t column, std::int64_t value)
{
    const Column& kind = Columns()[column];
    const bool word = kind.kind == ColumnKind::word;
    // A word column takes the whole signed range, others 0 to their highest: if that is 99, 120
    // becomes 99 and -5 becomes 0. The caller must make sure that the column holds integers.
    const std::int64_t lowest = word ? std::numeric_limits<std::int32_t>::min() : 0,
                       highest = word ? std::numeric_limits<std::int32_t>::max() : kind.highest;
    const auto fresh = std::uint32_t(std::clamp(value, lowest, highest));
    std::uint32_t& cell = m_records.Cell(row, column);
    if (cell == fresh)
        return;
    if (KeyIndex* index = m_indexes[column].get())
    {
        // The index entry is removed under the old value, so this has to happen before the cell is
        // overwritten.
        index->Remove(row, cell);
        index->Insert(row, fresh);
    }
    cell = fresh;
}

std::uint32_t Table::AddRow()
{
    const std::uint32_t row = m_records.AddRow();
    // The new cells are 0, so the row is entered under 0. Columns without an index will include it
    // when theirs is built.
    for (const auto& index : m_indexes)
        if (index)
            index->Insert(row, 0);
    return row;
}

void Table::RemoveRows(std::span<const std::uint32_t> rows)
{
    if (rows.empty())
        return;
    const std::size_t width = Columns().size();
    const auto cell = [&](std::uint32_t row)
    { return m_records.cells.begin() + std::ptrdiff_t(row * width); };
    auto to = cell(rows[0]);
    // Moves each run of kept rows down over the gap. Removing rows 1 and 3 of six moves row 2 to
    // 1, then rows 4 and 5 to 2 and 3. A number given twice would make a run end before it begins,
    // so the numbers must strictly rise.
    for (std::size_t i = 0; i < rows.size(); ++i)
        to =
            std::copy(cell(rows[i] + 1), i + 1 < rows.size() ? cell(rows[i + 1]) : m_records.cells.end(), to);
    m_records.Resize(Count() - std::uint32_t(rows.size()));
    for (auto& index : m_indexes)
        index.reset();
    ++m_generation;
}

} // namespace DB
