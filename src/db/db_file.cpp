/*
 * Turns tables into one sealed bit stream and back. After a magic number and the number of tables,
 * each table follows with its name, spare rows, columns and rows. ReadTable() has to take each
 * field in the order and width in which WriteDatabase() puts it, since nothing in the stream marks
 * where a field begins.
 */
#include "db/db_file.h"

namespace DB
{

static constexpr std::uint32_t kMagic = 0x32424456; // "VDB2"
// Limits that no valid file reaches, so that a damaged one can't exhaust the memory.
static constexpr std::uint32_t kMostTables = 1000, kMostColumns = 1000, kMostCells = 1 << 24;

std::vector<std::byte> WriteDatabase(std::span<const TableFile> tables)
{
    BitWriter writer;
    writer.Put(kMagic, 32);
    writer.Put(std::uint32_t(tables.size()), 32);
    for (const TableFile& table : tables)
    {
        const Records& records = table.records;
        writer.PutText(table.name);
        writer.Put(table.spare, 32);
        writer.Put(std::uint32_t(records.columns.size()), 32);
        for (const Column& column : records.columns)
        {
            writer.PutText(column.name);
            // Two bits hold the kinds 0 to 3. Put() does not mask its value, so a larger kind
            // would spill into the bits of the next field.
            writer.Put(std::uint32_t(column.kind), 2);
            writer.Put(column.highest, 32);
            writer.Put(column.key, 1);
        }
        writer.Put(records.count, 32);
        PackRows(writer, records);
    }
    return writer.TakeSealed();
}

static std::optional<TableFile> ReadTable(BitReader& reader)
{
    TableFile table;
    table.name = reader.TakeText();
    table.spare = reader.Take(32);
    const std::uint32_t columns = reader.Take(32);
    // Zero has to be refused as well, because the row limit below divides by this number.
    if (columns == 0 || columns > kMostColumns)
        return std::nullopt;
    for (std::uint32_t i = 0; i < columns; ++i)
    {
        Column column{reader.TakeText()};
        column.kind = ColumnKind(reader.Take(2));
        column.highest = reader.Take(32);
        column.key = reader.Take(1);
        table.records.columns.push_back(std::move(column));
    }
    const std::uint32_t rows = reader.Take(32);
    // Dividing avoids the overflow that rows * columns could have: 16 columns allow 1048576 rows.
    // Failed() is asked before Resize(), since a stream that ended early gives zeros that look
    // like valid numbers.
    if (rows > kMostCells / columns || table.spare > kMostCells || reader.Failed())
        return std::nullopt;
    table.records.Resize(rows);
    return UnpackRows(reader, table.records) ? std::optional(std::move(table)) : std::nullopt;
}

std::optional<std::vector<TableFile>> ReadDatabase(std::span<const std::byte> file)
{
    std::optional<BitReader> reader = BitReader::OpenSealed(file);
    if (!reader || reader->Take(32) != kMagic)
        return std::nullopt;
    const std::uint32_t count = reader->Take(32);
    std::vector<TableFile> tables;
    // One unreadable table makes the whole file fail, so the caller gets no partial list.
    for (std::uint32_t i = 0; i < count && i < kMostTables; ++i)
        if (auto table = ReadTable(*reader))
            tables.push_back(std::move(*table));
        else
            return std::nullopt;
    return tables;
}

} // namespace DB
