// Packs tables into blobs. Saved games store the changes since the table was loaded; rosters, which go to
// other machines, store all rows.
//
// A blob consists of its form (full or changes), a hash of the table's name and columns, and the number of
// rows. The full form continues with all rows. The other one continues with the checksum of the rows in the
// database file, the columns and rows that differ from them, their cells, and the added rows.

#include "db/table.h"

#include "system/crc16.h"
#include "system/print.h"

namespace DB
{

// Hashes the table's name with the name, kind and limit of each column in order: a table "t" with
// one column "a" of kind 0 and limit 5 gives the text "t a 0 5". ReadBlob() refuses a blob with
// another hash, so renaming, reordering or changing a column makes existing blobs unreadable.
static std::uint32_t StructureHash(const Table& table)
{
    std::string structure = table.Name();
    for (const Column& column : table.Columns())
        structure +=
            " " + column.name + " " + std::to_string(int(column.kind)) + " " + std::to_string(column.highest);
    return NAME_hash(structure);
}

// Joins two 16-bit checksums, that of the cells in the upper half and that of the texts in the
// lower half.
static std::uint32_t ContentSum(const Records& records)
{
    return std::uint32_t(CRC16_compute(std::as_bytes(std::span(records.cells)), kCrc16Start)) << 16 |
           CRC16_compute(std::as_bytes(std::span(records.texts)), kCrc16Start);
}

// Texts are compared by their characters, the other kinds by their cells.
static bool Differs(const Records& a, const Records& b, std::uint32_t row, std::size_t column)
{
    return a.columns[column].kind == ColumnKind::text ? a.Text(row, column) != b.Text(row, column)
                                                      : a.Cell(row, column) != b.Cell(row, column);
}

// A row is listed if it differs in at least one column, and a column if it differs in at least one
// row. PackCells() gets both lists: if row 2 differs in column 1 and row 7 in column 3, they are
// {2, 7} and {1, 3}. UnpackChanges() must read everything in the order written here.
static void PackChanges(BitWriter& writer, const Records& records, const Records& file)
{
    // Only rows that both sides have can be compared. Rows from here on are new and go whole
    // through PackRows(). If rows were removed, there are none to add, and the row count in the
    // blob tells the reader to drop the rest.
    const std::uint32_t common = std::min(records.count, file.count);
    std::vector<std::uint32_t> rows;
    std::vector<std::size_t> columns;
    std::vector<bool> changed(records.columns.size());
    for (std::uint32_t row = 0; row < common; ++row)
    {
        bool same = true;
        for (std::size_t column = 0; column < changed.size(); ++column)
            if (Differs(records, file, row, column))
                same = false, changed[column] = true;
        if (!same)
            rows.push_back(row);
    }
    for (std::size_t column = 0; column < changed.size(); ++column)
    {
        writer.Put(changed[column], 1);
        if (changed[column])
            columns.push_back(column);
    }
    writer.PutNumber(std::int32_t(rows.size()));
    // The width follows from the common row count, which the reader works out for itself: 100
    // common rows take 7 bits for each row number.
    for (const std::uint32_t row : rows)
        writer.Put(row, std::bit_width(common));
    PackCells(writer, records, rows, columns);
    PackRows(writer, records, common);
}

static bool UnpackChanges(BitReader& reader, Records& records, std::uint32_t count)
{
    // Taken before Resize() changes the count, so that it equals the value PackChanges() used.
    // Here `records` still holds the rows of the file.
    const std::uint32_t common = std::min(records.count, count);
    records.Resize(count);
    std::vector<std::size_t> columns;
    for (std::size_t column = 0; column < records.columns.size(); ++column)
        if (reader.Take(1))
            columns.push_back(column);
    // A negative number turns into a huge unsigned one, so the test below refuses it too, before
    // memory is reserved for the list.
    const auto changed = std::uint32_t(reader.TakeNumber());
    if (changed > common)
        return false;
    std::vector<std::uint32_t> rows(changed);
    // The bits can hold more than the valid rows: 7 bits reach 127 when only rows 0 to 99 exist.
    for (std::uint32_t& row : rows)
        if (row = reader.Take(std::bit_width(common)); row >= common)
            return false;
    return UnpackCells(reader, records, rows, columns) && UnpackRows(reader, records, common);
}

std::vector<std::byte> Table::MakeBlob(BlobForm form) const
{
    BitWriter writer;
    writer.Put(form == BlobForm::full, 1);
    writer.Put(StructureHash(*this), 32);
    writer.Put(Count(), 32);
    if (form == BlobForm::full)
        PackRows(writer, m_records);
    else
    {
        // Ties the changes to the exact rows they were compared with. On other rows they would
        // give a mixture, so ReadBlob() compares this sum first.
        writer.Put(ContentSum(m_file), 32);
        PackChanges(writer, m_records, m_file);
    }
    return writer.TakeSealed();
}

std::size_t Table::BlobSize(BlobForm form) const
{
    // Packs the whole table just to measure it, so this costs as much as making the blob.
    return MakeBlob(form).size();
}

std::size_t Table::SaveBlob(std::span<std::byte> room, BlobForm form) const
{
    const std::vector<std::byte> blob = MakeBlob(form);
    if (blob.size() > room.size())
    {
        PRINT_message("DB::Table::SaveBlob - %s needs %zu bytes and has %zu\n", m_name.c_str(), blob.size(),
                      room.size());
        // 0 can't be mistaken for a size, because even the seal takes 6 bytes. The room is left
        // untouched.
        return 0;
    }
    std::copy(blob.begin(), blob.end(), room.begin());
    return blob.size();
}

std::optional<Records> Table::ReadBlob(BitReader reader) const
{
    const bool full = reader.Take(1);
    const bool mine = reader.Take(32) == StructureHash(*this);
    const std::uint32_t count = reader.Take(32);
    // The count is checked before it sizes anything, so a blob can't make the table grow past its
    // limit.
    if (!mine || count > m_mostRows)
        return std::nullopt;
    // Changes are applied to a copy of the file's rows, not to the current ones, so what was
    // altered since loading has no effect on the result.
    Records records = full ? m_file.WithoutRows() : m_file;
    if (full)
    {
        records.Resize(count);
        if (!UnpackRows(reader, records))
            return std::nullopt;
    }
    else if (reader.Take(32) != ContentSum(m_file) || !UnpackChanges(reader, records, count))
        return std::nullopt;
    return records;
}

bool Table::LoadBlob(std::span<const std::byte> blob, std::string_view source)
{
    std::optional<BitReader> reader = BitReader::OpenSealed(blob);
    std::optional<Records> records = reader ? ReadBlob(*reader) : std::nullopt;
    if (!records)
    {
        PRINT_message("DB::Table::LoadBlob - %.*s: damaged, or no %s of this game\n", int(source.size()),
                      source.data(), m_name.c_str());
        return false;
    }
    // Reached only with a complete set of records. Until then the work is done on a copy, so a bad
    // blob leaves the table as it was.
    Replace(std::move(*records));
    return true;
}

} // namespace DB
