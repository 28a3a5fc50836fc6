// One table of the database: its rows, indexes for its key columns, and a copy of the rows as they were in
// the file. Game code reads it through queries (select.h) and writes it through updates (update.h).
#pragma once

#include "db/key_index.h"
#include "db/records.h"
#include "system/hash_table.h"
#include "system/text.h"

#include <memory>
#include <optional>

namespace DB
{

inline constexpr std::size_t kNoColumn = ~std::size_t(0);

enum class BlobForm
{
    changes, // the differences from the database file: small, for saved games
    full     // all rows, for other machines, whose database file may differ
};

class Table
{
public:
    explicit Table(std::string name) : m_name(std::move(name)) {}
    // Takes the contents of a file. Up to `spare` rows can be added later.
    void Open(Records records, std::uint32_t spare, std::string_view source);
    Table Copy() const; // with contents of its own, on which a blob can be tried

    const std::string& Name() const { return m_name; }
    const std::string& Source() const { return m_source; } // the file's path
    std::uint32_t Count() const { return m_records.count; }
    const std::vector<Column>& Columns() const { return m_records.columns; }
    std::size_t FindColumn(std::string_view name) const; // kNoColumn if there is none
    std::size_t GetColumn(std::string_view name) const;  // the same, but a missing column is logged
    std::string_view GetColumnName(std::size_t column) const { return Columns()[column].name; }

    // Truncates a float; 0 for a text.
    std::int32_t ReadIntColumn(std::uint32_t row, std::size_t column) const;
    float ReadFloatColumn(std::uint32_t row, std::size_t column) const;
    std::string_view ReadTextColumn(std::uint32_t row, std::size_t column) const; // empty for a number
    System::VornString ColumnValueText(std::uint32_t row, std::size_t column) const;

    // Returns the first row with this value in the column; FindNextRow() returns the next one after `row`.
    // Both return kNoRow if there is none.
    std::uint32_t FindRow(std::size_t column, std::int32_t value) const;
    std::uint32_t FindNextRow(std::size_t column, std::int32_t value, std::uint32_t row) const;

    // Limits the value to the column's range.
    void WriteIntColumn(std::uint32_t row, std::size_t column, std::int64_t value);
    bool HasRoom(std::uint32_t rows) const { return rows <= m_mostRows - Count(); }
    std::uint32_t AddRow();                               // filled with 0; requires HasRoom(1)
    void RemoveRows(std::span<const std::uint32_t> rows); // the numbers must be in rising order
    void Reset() { Replace(m_records.WithoutRows()); }    // removes all rows
    void ResetToFile() { Replace(m_file); }
    // This number changes whenever row numbers obtained earlier become invalid.
    std::uint32_t Generation() const { return m_generation; }

    std::size_t BlobSize(BlobForm form = BlobForm::changes) const;
    // Returns the number of bytes written, or 0, with a message, if there isn't enough room.
    std::size_t SaveBlob(std::span<std::byte> room, BlobForm form = BlobForm::changes) const;
    // Reads a blob of either form; bytes after it are ignored. If it is damaged or belongs to another table,
    // the call logs a message with the source's name, returns false and keeps the table.
    bool LoadBlob(std::span<const std::byte> blob, std::string_view source);

private:
    void Replace(Records records);
    KeyIndex& IndexOf(std::size_t column) const;
    std::vector<std::byte> MakeBlob(BlobForm form) const;
    std::optional<Records> ReadBlob(BitReader reader) const;

    std::string m_name, m_source;
    Records m_records, m_file;
    System::HASHTABLE<std::size_t> m_columnsByName;
    std::uint32_t m_mostRows = 0, m_generation = 0;
    mutable std::vector<std::unique_ptr<KeyIndex>> m_indexes; // by column, built when first needed
};

} // namespace DB
