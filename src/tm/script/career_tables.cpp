/*
 * Stores the career tables as bytes and reads them back. The stream has no names or tags, so
 * write() and read() must handle the tables in the same order. read() fills a copy through a
 * TableReader that remembers the first error, and replaces the tables only if the whole stream was
 * good. get() does this once for the optional file and then hands out one shared object.
 */
#include "tm/script/career_tables.h"

#include "file/files.h"
#include "system/print.h"

namespace TM
{

namespace
{

class TableWriter
{
public:
    void addHead(std::size_t rows, std::size_t columns)
    {
        add(std::uint8_t(rows));
        add(std::uint8_t(columns));
    }
    template<class Value>
    void add(Value value)
    {
        // Goes from the highest byte to the lowest: 2500 as a 32-bit value becomes 0, 0, 9, 196.
        // The unsigned type keeps the bit pattern of negative numbers.
        for (std::size_t i = sizeof value; i-- > 0;)
            bytes.push_back(std::byte(std::make_unsigned_t<Value>(value) >> (8 * i)));
    }

    std::vector<std::byte> bytes;
};

class TableReader
{
public:
    explicit TableReader(std::span<const std::byte> bytes) : m_rest(bytes) {}

    bool ended() const { return m_rest.empty(); }
    bool good() const { return m_good; }
    // A count above the limit also spoils the reader; the 0 returned keeps the caller's loop from
    // writing past its array.
    std::size_t takeCount(std::size_t most)
    {
        const std::size_t count = take<std::uint8_t>();
        m_good = m_good && count <= most;
        return m_good ? count : 0;
    }
    template<class Value>
    Value take()
    {
        // Once false, m_good stays false, so callers can read on and check it a single time at the
        // end.
        m_good = m_good && m_rest.size() >= sizeof(Value);
        if (!m_good)
            return {};
        std::make_unsigned_t<Value> value = 0;
        for (std::size_t i = 0; i < sizeof(Value); i++)
            value = std::make_unsigned_t<Value>(std::uint64_t(value) << 8 | std::uint64_t(m_rest[i]));
        m_rest = m_rest.subspan(sizeof(Value));
        return Value(value);
    }
    template<class Value, std::size_t size>
    void takeList(std::array<Value, size>& list)
    {
        // A stream may stop between two tables, which leaves the remaining ones as they were. One
        // that stops inside a table is an error.
        if (ended())
            return;
        const std::size_t count = takeCount(size);
        take<std::uint8_t>();
        // A shorter list replaces only the first values; the others keep theirs.
        for (std::size_t i = 0; i < count; i++)
            list[i] = take<Value>();
    }
    template<class Value, std::size_t columns, std::size_t rows>
    void takeMatrix(std::array<std::array<Value, columns>, rows>& matrix)
    {
        if (ended())
            return;
        const std::size_t rowCount = takeCount(rows), columnCount = takeCount(columns);
        for (std::size_t row = 0; row < rowCount; row++)
            for (std::size_t column = 0; column < columnCount; column++)
                matrix[row][column] = take<Value>();
    }

private:
    std::span<const std::byte> m_rest;
    bool m_good = true;
};

} // namespace

xTable& xTable::get()
{
    static xTable tables = []
    {
        constexpr std::string_view path = "data/cmn/fe/career.trm";
        xTable read;
        // The result of read() can be ignored, because a damaged file leaves the built-in values
        // in place.
        if (const auto file = FILE_exists(path) ? FILE_readtext(path) : std::nullopt)
            read.read(std::as_bytes(std::span(*file)), path);
        return read;
    }();
    return tables;
}

std::vector<std::byte> xTable::write() const
{
    TableWriter writer;
    const auto addList = [&](const auto& list)
    {
        writer.addHead(list.size(), 0);
        for (const auto value : list)
            writer.add(value);
    };
    const auto addMatrix = [&](const auto& matrix)
    {
        writer.addHead(matrix.size(), matrix[0].size());
        for (const auto& row : matrix)
            for (const auto value : row)
                writer.add(value);
    };
    // A new table belongs at the end here and in read(), so that existing files still match. With
    // the present sizes the stream has 293 bytes.
    addList(valueBands);
    addMatrix(valueRows);
    addMatrix(differenceMatrix);
    addList(resultAdjust);
    addList(shortValues);
    return std::move(writer.bytes);
}

bool xTable::read(std::span<const std::byte> stream, std::string_view source)
{
    constexpr std::size_t mostBytes = 1024;
    xTable fresh = *this;
    TableReader reader(stream);
    reader.takeList(fresh.valueBands);
    reader.takeMatrix(fresh.valueRows);
    reader.takeMatrix(fresh.differenceMatrix);
    reader.takeList(fresh.resultAdjust);
    reader.takeList(fresh.shortValues);
    if (!reader.good() || stream.size() > mostBytes)
    {
        PRINT_message("xTable::read - %.*s is damaged\n", int(source.size()), source.data());
        return false;
    }
    *this = fresh;
    return true;
}

} // namespace TM
