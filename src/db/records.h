// The contents of a table in memory, and how rows are packed for files and blobs.
#pragma once

#include "db/bits.h"

namespace DB
{

enum class ColumnKind : std::uint8_t
{
    word,     // a signed 32-bit integer
    bits,     // an integer from 0 to Column::highest
    floating, //
    text      // UTF-8
};

struct Column
{
    std::string name;
    ColumnKind kind = ColumnKind::word;
    std::uint32_t highest = 0; // for the kind `bits`: the largest value
    bool key = false;          // whether queries look rows up by this column, so that it needs an index

    bool IsInteger() const { return kind == ColumnKind::word || kind == ColumnKind::bits; }
};

// The rows of a table. Each cell has 32 bits. The cell of a text is the offset at which it begins in `texts`,
// where it ends with a 0; offset 0 is the empty text.
struct Records
{
    std::vector<Column> columns; // sorted by kind: word, bits, floating, text
    std::uint32_t count = 0;     // number of rows
    std::vector<std::uint32_t> cells;
    std::string texts = std::string(1, '\0');

    std::uint32_t& Cell(std::uint32_t row, std::size_t column)
    {
        return cells[row * columns.size() + column];
    }
    std::uint32_t Cell(std::uint32_t row, std::size_t column) const
    {
        return cells[row * columns.size() + column];
    }
    std::string_view Text(std::uint32_t row, std::size_t column) const
    {
        return texts.data() + Cell(row, column);
    }
    std::uint32_t AddText(std::string_view text); // returns its offset
    void Resize(std::uint32_t rows);              // new rows contain zeros and empty texts
    std::uint32_t AddRow();                       // returns its number
    Records WithoutRows() const;
};

// Writes the cells of these rows and columns. Each column takes as many bits as the range of its values
// needs.
void PackCells(BitWriter& writer, const Records& records, std::span<const std::uint32_t> rows,
               std::span<const std::size_t> columns);
// Reads them into the same rows and columns. Returns false if a value is invalid for its column.
bool UnpackCells(BitReader& reader, Records& records, std::span<const std::uint32_t> rows,
                 std::span<const std::size_t> columns);
// Writes all columns of the rows from `first` on.
void PackRows(BitWriter& writer, const Records& records, std::uint32_t first = 0);
bool UnpackRows(BitReader& reader, Records& records, std::uint32_t first = 0);

} // namespace DB
