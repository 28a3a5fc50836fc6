/*
 * Moves raw bytes between the records and the file. Writing only appends; reading advances a
 * position that a failure leaves in place.
 */
#include "anim/bank/bank_stream.h"

namespace Animation
{

void BankStream::bytes(void* data, std::size_t size)
{
    if (!m_reading)
    {
        const auto* from = static_cast<const std::byte*>(data);
        m_written.insert(m_written.end(), from, from + size);
        return;
    }
    if (size > m_file.size() - m_at)
        fail();
    // This covers later reads too, so callers can run on and ask failed() once.
    if (m_failed)
    {
        std::memset(data, 0, size);
        return;
    }
    std::memcpy(data, m_file.data() + m_at, size);
    m_at += size;
}

void BankStream::align()
{
    std::uint32_t padding = 0;
    // The unsigned difference may wrap without harm: 14 bytes into a record, -14 modulo 4 gives 2
    // bytes of padding.
    bytes(&padding, (m_record - position()) % 4);
}

void BankStream::readPool(TextPool& pool, std::size_t size)
{
    // The closing zero ensures that text() finds an end from any offset within the table.
    if (size > m_file.size() - m_at || (size && m_file[m_at + size - 1] != std::byte(0)))
        return fail();
    pool.bytes.assign(reinterpret_cast<const char*>(m_file.data()) + m_at, size);
    m_at += size;
}

void BankStream::text(TextPool& pool, std::string& text)
{
    std::uint32_t offset = 0;
    if (!m_reading)
    {
        const auto [place, isNew] = pool.places.emplace(text, std::uint32_t(pool.bytes.size()));
        if (isNew)
            pool.bytes.append(text).push_back('\0');
        offset = place->second;
    }
    value(offset);
    if (m_reading && offset >= pool.bytes.size())
        return fail();
    if (m_reading)
        text = pool.bytes.c_str() + offset;
}

} // namespace Animation
