// Writes and reads numbers of any width, packed bit by bit without padding. Database files and blobs store
// their rows this way. Both begin with a seal of 6 bytes: the length of the whole (4) and the checksum of the
// bits that follow (2).
#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace DB
{

inline constexpr std::size_t kSealSize = 6;

class BitWriter
{
public:
    void Put(std::uint32_t value, int bits)
    {
        m_waiting |= std::uint64_t(value) << m_bits;
        for (m_bits += bits; m_bits >= 8; m_bits -= 8, m_waiting >>= 8)
            m_bytes.push_back(std::byte(m_waiting));
    }
    // A number whose absolute value is small takes few bits.
    void PutNumber(std::int32_t value)
    {
        const std::uint32_t folded = std::uint32_t(value) << 1 ^ std::uint32_t(value >> 31);
        const int bits = std::bit_width(folded);
        Put(std::uint32_t(bits), 6);
        Put(folded, bits);
    }
    void PutText(std::string_view text) // the text must not contain a 0
    {
        for (const char c : text)
            Put(std::uint8_t(c), 8);
        Put(0, 8);
    }

    std::vector<std::byte> TakeSealed();

private:
    std::vector<std::byte> m_bytes = std::vector<std::byte>(kSealSize);
    std::uint64_t m_waiting = 0;
    int m_bits = 0; // number of bits in m_waiting, below 8
};

// Reads what BitWriter wrote. Reading past the end gives 0 and makes Failed() true.
class BitReader
{
public:
    // Returns nothing if the length or the checksum is wrong. Bytes after the sealed part are ignored.
    static std::optional<BitReader> OpenSealed(std::span<const std::byte> bytes);

    std::uint32_t Take(int bits)
    {
        const std::size_t at = m_at / 8;
        if (m_at + std::size_t(bits) > m_bytes.size() * 8)
        {
            m_failed = true;
            return 0;
        }
        std::uint64_t word = 0;
        std::memcpy(&word, m_bytes.data() + at, std::min(sizeof word, m_bytes.size() - at));
        word >>= m_at % 8;
        m_at += std::size_t(bits);
        return std::uint32_t(word & ((std::uint64_t(1) << bits) - 1));
    }
    std::int32_t TakeNumber()
    {
        const std::uint32_t folded = Take(TakeWidth());
        return std::int32_t(folded >> 1 ^ -(folded & 1));
    }
    int TakeWidth() // the width of a number that PutNumber() wrote, 0 to 32
    {
        const std::uint32_t width = Take(6);
        m_failed |= width > 32;
        return m_failed ? 0 : int(width);
    }
    std::string TakeText()
    {
        std::string text;
        while (const std::uint32_t c = Take(8))
            text += char(c);
        return text;
    }

    bool Failed() const { return m_failed; }

private:
    explicit BitReader(std::span<const std::byte> bytes) : m_bytes(bytes) {}

    std::span<const std::byte> m_bytes;
    std::size_t m_at = 0; // next bit
    bool m_failed = false;
};

} // namespace DB
