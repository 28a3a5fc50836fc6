// Serialises the records of a sequence bank, value by value. The same functions read and write them, so the
// loader and the compiler cannot differ. Little-endian; each record ends at a multiple of 4 bytes from its
// own beginning.
#pragma once

#include <cmath>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <map>
#include <span>
#include <string>
#include <type_traits>
#include <vector>

namespace Animation
{

// A string table. It precedes the records that refer to it, so it is read first but completed last.
struct TextPool
{
    std::string bytes;
    std::map<std::string, std::uint32_t> places; // the offsets of the texts written so far
};

class BankStream
{
public:
    BankStream() = default; // writes
    // Reads. A value past the file's end, or a float that is not finite, reads as 0 and marks the stream as
    // failed.
    explicit BankStream(std::span<const std::byte> file) : m_reading(true), m_file(file) {}

    bool reading() const { return m_reading; }
    bool failed() const { return m_failed; }
    void fail() { m_failed = true; }

    template<class Value>
    void value(Value& field)
    {
        static_assert(std::is_arithmetic_v<Value> || std::is_enum_v<Value>);
        bytes(&field, sizeof field);
        if constexpr (std::is_floating_point_v<Value>)
            if (!std::isfinite(field))
            {
                field = 0;
                fail();
            }
    }
    // Reads or writes a list's length as a Count. Writing fails when the length does not fit.
    template<class Count, class List>
    void count(List& list)
    {
        auto number = Count(list.size());
        if (number != list.size())
            fail();
        value(number);
        if (m_reading)
            resize(list, number);
    }
    // Makes room for that many entries. Fails when the rest of the file has less than a byte for each.
    template<class List>
    void resize(List& list, std::uint64_t number)
    {
        if (number > m_file.size() - m_at)
            fail();
        list.resize(m_failed ? 0 : std::size_t(number));
    }
    void bytes(void* data, std::size_t size);

    void beginRecord() { m_record = position(); }
    void align();

    TextPool names, texts; // of items, of events
    void text(TextPool& pool, std::string& text);
    void readPool(TextPool& pool, std::size_t size);

    const std::vector<std::byte>& written() const { return m_written; }

private:
    std::size_t position() const { return m_reading ? m_at : m_written.size(); }

    bool m_reading = false, m_failed = false;
    std::span<const std::byte> m_file;
    std::size_t m_at = 0, m_record = 0;
    std::vector<std::byte> m_written;
};

} // namespace Animation
