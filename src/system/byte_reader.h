// Reads the records of a file one after the other, for loaders that must not trust its counts. Once a read
// has run past the end, good() is false and all further reads return zeros or nothing, so one check at the
// end is enough.
#pragma once

#include <cstddef>
#include <cstring>
#include <span>
#include <type_traits>
#include <vector>

class ByteReader
{
public:
    explicit ByteReader(std::span<const std::byte> bytes) : m_rest(bytes) {}

    bool good() const { return m_good; }

    std::span<const std::byte> takeBytes(std::size_t count)
    {
        m_good = m_good && count <= m_rest.size();
        if (!m_good)
            return {};
        const auto taken = m_rest.first(count);
        m_rest = m_rest.subspan(count);
        return taken;
    }

    template<class Record>
    Record take()
    {
        static_assert(std::is_trivially_copyable_v<Record>);
        Record record{};
        if (const auto bytes = takeBytes(sizeof record); m_good)
            std::memcpy(&record, bytes.data(), sizeof record);
        return record;
    }

    template<class Record>
    std::vector<Record> take(std::size_t count)
    {
        static_assert(std::is_trivially_copyable_v<Record>);
        m_good = m_good && count <= m_rest.size() / sizeof(Record);
        if (!m_good || count == 0)
            return {};
        std::vector<Record> records(count);
        std::memcpy(records.data(), takeBytes(count * sizeof(Record)).data(), count * sizeof(Record));
        return records;
    }

private:
    std::span<const std::byte> m_rest;
    bool m_good = true;
};
