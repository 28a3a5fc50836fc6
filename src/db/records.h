// What a table holds, and how its rows are packed for files and blobs.
#pragma once

#include "db/bits.h"

namespace DB
{

enum class ColumnKind : std::uint8_t
{
    word,     // a whole number of 32 bits, also below 0
    bits,     // from 0 to the column's highest
    floating, //
    text      // UTF-8
};

struct Column
{
    std::string name;
    ColumnKind kind = ColumnKind::word;
    std::uint32_t highest = 0; // of bits
    bool key = false;          // rows are looked up by it

    bool IsInteger() const { return kind == ColumnKind::word || kind == ColumnKind::bits; }
};

// The rows of a table, a cell of 32 bits a column. A text's cell is the place where it begins in `texts`; it
// ends with a 0. Place 0 is the empty text.
struct Records
{
    std::vector<Column> columns; // words, then bits, floats and texts
    std::uint32_t count = 0;     // rows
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
    std::uint32_t AddText(std::string_view text); // its place
    void Resize(std::uint32_t rows);              // new ones hold 0 and empty texts
    std::uint32_t AddRow();                       // its number
    Records WithoutRows() const;
};

// These rows and columns, each column as wide as its numbers need.
void PackCells(BitWriter& writer, const Records& records, std::span<const std::uint32_t> rows,
               std::span<const std::size_t> columns);
// Into the same rows and columns. False for numbers that the columns cannot hold.
bool UnpackCells(BitReader& reader, Records& records, std::span<const std::uint32_t> rows,
                 std::span<const std::size_t> columns);
// All rows from `first` on, with all their columns.
void PackRows(BitWriter& writer, const Records& records, std::uint32_t first = 0);
bool UnpackRows(BitReader& reader, Records& records, std::uint32_t first = 0);

} // namespace DB
