// One table of the database: its rows, found quickly by their keys, and the way back to how they were in the
// file. Game code reads through row sets (select.h) and writes through updates (update.h).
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
    changes, // against the table's file: small, for saved games
    full     // for other machines, whose files may differ
};

class Table
{
public:
    explicit Table(std::string name) : m_name(std::move(name)) {}
    // The contents of a file. `spare` more rows may be added.
    void Open(Records records, std::uint32_t spare, std::string_view source);
    Table Copy() const; // with contents of its own, on which a blob can be tried

    const std::string& Name() const { return m_name; }
    const std::string& Source() const { return m_source; } // the file
    std::uint32_t Count() const { return m_records.count; }
    const std::vector<Column>& Columns() const { return m_records.columns; }
    std::size_t FindColumn(std::string_view name) const; // kNoColumn when there is none
    std::size_t GetColumn(std::string_view name) const;  // the same, and says so in the log
    std::string_view GetColumnName(std::size_t column) const { return Columns()[column].name; }

    std::int32_t ReadIntColumn(std::uint32_t row, std::size_t column) const; // a float is cut, a text is 0
    float ReadFloatColumn(std::uint32_t row, std::size_t column) const;
    std::string_view ReadTextColumn(std::uint32_t row, std::size_t column) const; // "" for numbers
    System::VornString ColumnValueText(std::uint32_t row, std::size_t column) const;

    // The first row behind `row`, or the first of all, with that value in the column; kNoRow when there is
    // none.
    std::uint32_t FindRow(std::size_t column, std::int32_t value) const;
    std::uint32_t FindNextRow(std::size_t column, std::int32_t value, std::uint32_t row) const;

    // Stops at the lowest and highest number that the column holds.
    void WriteIntColumn(std::uint32_t row, std::size_t column, std::int64_t value);
    bool HasRoom(std::uint32_t rows) const { return rows <= m_mostRows - Count(); }
    std::uint32_t AddRow();                               // of zeros; ask HasRoom before
    void RemoveRows(std::span<const std::uint32_t> rows); // in rising order
    void Reset() { Replace(m_records.WithoutRows()); }    // no rows
    void ResetToFile() { Replace(m_file); }
    // Changes when the numbers of rows from before mean nothing any more.
    std::uint32_t Generation() const { return m_generation; }

    std::size_t BlobSize(BlobForm form = BlobForm::changes) const;
    // The bytes written; 0, with a message, when there is no room for them.
    std::size_t SaveBlob(std::span<std::byte> room, BlobForm form = BlobForm::changes) const;
    // Either form; bytes behind the blob are left alone. A damaged one, or one of another table, is refused
    // with a message that names the source, and the table stays as it is.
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
    mutable std::vector<std::unique_ptr<KeyIndex>> m_indexes; // by column, made when first wanted
};

} // namespace DB
