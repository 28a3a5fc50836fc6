// How packets travel over a serial line, which carries single bytes and damages some of them:
//
//     bytes        0    1    2       3            4-7       8-11             12 ...  then
//     content      "G"  "S"  length  length ^ FF  sequence  acknowledgement  packet  checksum (2), "\r", "\n"
//
// Both words and the checksum have the low byte first.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>

struct SerialFrame
{
    static constexpr int kLongestPacket = 255;
    static constexpr int kExtraBytes = 16; // beside the packet

    std::uint32_t sequence, acknowledgement;
    std::span<const std::byte> packet;
};

// Writes the frame to the buffer's start. Returns its length, or 0 if the buffer is too short for it.
std::size_t SERIALFRAME_write(std::span<std::byte> buffer, const SerialFrame& frame);

// Finds the frames among the bytes that a line delivers.
class SerialFrameReader
{
public:
    // Where the next bytes from the line belong; never empty after next() has returned nothing.
    std::span<std::byte> room() { return std::span(m_bytes).subspan(m_end); }
    void add(std::size_t count) { m_end += count; } // so many of them have arrived

    // Returns the next undamaged frame, or nothing until more bytes have arrived. The packet lies in the
    // reader until the next call.
    std::optional<SerialFrame> next();

    void clear() { m_begin = m_end = 0; }

private:
    std::array<std::byte, 2048> m_bytes;
    std::size_t m_begin = 0, m_end = 0; // of the bytes that have not been looked at
};
