/*
 * Finishes a bit stream by filling in its seal, and checks that seal before handing out a reader.
 */
#include "db/bits.h"

#include "system/byte_order.h"
#include "system/crc16.h"

namespace DB
{

std::vector<std::byte> BitWriter::TakeSealed()
{
    // Fills the last byte with zeros: with 3 bits waiting, 5 more make Put() write it out.
    if (m_bits > 0)
        Put(0, 8 - m_bits);
    BYTES_writeLittle<std::uint32_t>(m_bytes.data(), std::uint32_t(m_bytes.size()));
    BYTES_writeLittle<std::uint16_t>(m_bytes.data() + 4,
                                     CRC16_compute(std::span(m_bytes).subspan(kSealSize), kCrc16Start));
    return std::move(m_bytes);
}

std::optional<BitReader> BitReader::OpenSealed(std::span<const std::byte> bytes)
{
    if (bytes.size() < kSealSize)
        return std::nullopt;
    const auto size = BYTES_readLittle<std::uint32_t>(bytes.data());
    // Must come before the spans below, because first() and subspan() do not check their ranges.
    if (size < kSealSize || size > bytes.size())
        return std::nullopt;
    const auto bits = bytes.first(size).subspan(kSealSize);
    if (BYTES_readLittle<std::uint16_t>(bytes.data() + 4) != CRC16_compute(bits, kCrc16Start))
        return std::nullopt;
    return BitReader(bits);
}

} // namespace DB
