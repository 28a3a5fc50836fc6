#include "db/records.h"

#include <numeric>

namespace DB
{

namespace
{

// The range of a column's numbers. Each is stored as its difference from the lowest, in this many bits.
struct Range
{
    std::uint32_t lowest;
    int bits;
};

} // namespace

std::uint32_t Records::AddText(std::string_view text)
{
    if (text.empty())
        return 0;
    const auto place = std::uint32_t(texts.size());
    texts += text;
    texts += '\0';
    return place;
}

void Records::Resize(std::uint32_t rows)
{
    cells.resize(rows * columns.size());
    count = rows;
}

std::uint32_t Records::AddRow()
{
    Resize(count + 1);
    return count - 1;
}

static Range RangeOf(const Records& records, std::span<const std::uint32_t> rows, std::size_t column)
{
    if (rows.empty() || records.columns[column].kind == ColumnKind::text)
        return {};
    auto lowest = std::int32_t(records.Cell(rows[0], column)), highest = lowest;
    for (const std::uint32_t row : rows)
    {
        lowest = std::min(lowest, std::int32_t(records.Cell(row, column)));
        highest = std::max(highest, std::int32_t(records.Cell(row, column)));
    }
    return {std::uint32_t(lowest), int(std::bit_width(std::uint32_t(highest) - std::uint32_t(lowest)))};
}

Records Records::WithoutRows() const
{
    return {.columns = columns};
}

void PackCells(BitWriter& writer, const Records& records, std::span<const std::uint32_t> rows,
               std::span<const std::size_t> columns)
{
    std::vector<Range> ranges;
    for (const std::size_t column : columns)
    {
        const Range range = RangeOf(records, rows, column);
        writer.PutNumber(std::int32_t(range.lowest));
        writer.Put(std::uint32_t(range.bits), 6);
        ranges.push_back(range);
    }
    for (const std::uint32_t row : rows)
        for (std::size_t i = 0; i < columns.size(); ++i)
            if (records.columns[columns[i]].kind == ColumnKind::text)
                writer.PutText(records.Text(row, columns[i]));
            else
                writer.Put(records.Cell(row, columns[i]) - ranges[i].lowest, ranges[i].bits);
}

static bool Holds(const Column& column, std::uint32_t cell)
{
    if (column.kind == ColumnKind::floating)
        return std::isfinite(std::bit_cast<float>(cell));
    return column.kind != ColumnKind::bits || cell <= column.highest;
}

bool UnpackCells(BitReader& reader, Records& records, std::span<const std::uint32_t> rows,
                 std::span<const std::size_t> columns)
{
    std::vector<Range> ranges(columns.size());
    for (Range& range : ranges)
    {
        range.lowest = std::uint32_t(reader.TakeNumber());
        range.bits = reader.TakeWidth();
    }
    for (const std::uint32_t row : rows)
    {
        for (std::size_t i = 0; i < columns.size(); ++i)
        {
            const Column& column = records.columns[columns[i]];
            std::uint32_t& cell = records.Cell(row, columns[i]);
            if (column.kind == ColumnKind::text)
                cell = records.AddText(reader.TakeText());
            else if (cell = ranges[i].lowest + reader.Take(ranges[i].bits); !Holds(column, cell))
                return false;
        }
        if (reader.Failed())
            return false;
    }
    return !reader.Failed();
}

template<class Number>
static std::vector<Number> NumbersBetween(Number first, Number end)
{
    std::vector<Number> numbers(end - first);
    std::iota(numbers.begin(), numbers.end(), first);
    return numbers;
}

void PackRows(BitWriter& writer, const Records& records, std::uint32_t first)
{
    PackCells(writer, records, NumbersBetween(first, records.count),
              NumbersBetween(std::size_t(0), records.columns.size()));
}

bool UnpackRows(BitReader& reader, Records& records, std::uint32_t first)
{
    return UnpackCells(reader, records, NumbersBetween(first, records.count),
                       NumbersBetween(std::size_t(0), records.columns.size()));
}

} // namespace DB
