// Processes eight bytes at a time, with one table for each: the eight look-ups don't depend on each other, as
// those of single bytes would.
#include "system/crc16.h"
#include "system/byte_order.h"

static constexpr std::uint16_t kPolynomial = 0xA001; // bit-reversed: the lowest bit is processed first

// tables[n][byte] is the byte's contribution to the checksum if n more bytes of the block follow it.
static constexpr auto tables = []
{
    std::array<std::array<std::uint16_t, 256>, 8> all{};
    for (unsigned byte = 0; byte < 256; ++byte)
    {
        unsigned sum = byte;
        for (auto& table : all)
        {
            for (int bit = 0; bit < 8; ++bit)
                sum = sum >> 1 ^ (sum & 1 ? kPolynomial : 0);
            table[byte] = std::uint16_t(sum);
        }
    }
    return all;
}();

std::uint16_t CRC16_compute(std::span<const std::byte> data, std::uint16_t start)
{
    unsigned sum = start;
    for (; data.size() >= 8; data = data.subspan(8))
    {
        const std::uint64_t word = BYTES_readLittle<std::uint64_t>(data.data()) ^ sum;
        sum = 0;
        for (int i = 0; i < 8; ++i)
            sum ^= tables[7 - i][word >> 8 * i & 255];
    }
    for (const std::byte byte : data)
        sum = sum >> 8 ^ tables[0][(sum ^ unsigned(byte)) & 255];
    return std::uint16_t(sum);
}
