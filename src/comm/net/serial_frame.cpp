#include "comm/net/serial_frame.h"

#include "system/byte_order.h"

namespace
{

constexpr std::size_t kFrameHead = 4, kFrameWords = 8, kFrameTail = 4;
static_assert(kFrameHead + kFrameWords + kFrameTail == SerialFrame::kExtraBytes);
constexpr std::byte kFrameStart[] = {std::byte('G'), std::byte('S')};
constexpr std::byte kFrameLineEnd[] = {std::byte('\r'), std::byte('\n')};

std::uint16_t checksumOf(std::span<const std::byte> bytes)
{
    std::uint32_t sum = 0;
    for (const std::byte byte : bytes)
        sum = sum * 13 + std::uint32_t(byte);
    return std::uint16_t(sum);
}

// Whether these bytes can begin a frame. There may be fewer than a frame's head.
bool canBegin(std::span<const std::byte> bytes)
{
    return bytes[0] == kFrameStart[0] && (bytes.size() < 2 || bytes[1] == kFrameStart[1]) &&
           (bytes.size() < 4 || bytes[3] == ~bytes[2]);
}

} // namespace

std::size_t SERIALFRAME_write(std::span<std::byte> buffer, const SerialFrame& frame)
{
    const std::size_t length = frame.packet.size();
    const std::size_t size = length + SerialFrame::kExtraBytes;
    if (length > SerialFrame::kLongestPacket || buffer.size() < size)
        return 0;
    std::ranges::copy(kFrameStart, buffer.begin());
    buffer[2] = std::byte(length);
    buffer[3] = ~buffer[2];
    BYTES_writeLittle<std::uint32_t>(&buffer[4], frame.sequence);
    BYTES_writeLittle<std::uint32_t>(&buffer[8], frame.acknowledgement);
    std::ranges::copy(frame.packet, buffer.begin() + kFrameHead + kFrameWords);
    const auto tail = buffer.subspan(size - kFrameTail);
    BYTES_writeLittle<std::uint16_t>(tail.data(),
                                     checksumOf(buffer.subspan(kFrameHead, kFrameWords + length)));
    std::ranges::copy(kFrameLineEnd, tail.begin() + 2);
    return size;
}

std::optional<SerialFrame> SerialFrameReader::next()
{
    for (; m_begin < m_end; ++m_begin)
    {
        const auto bytes = std::span<const std::byte>(m_bytes).subspan(m_begin, m_end - m_begin);
        if (!canBegin(bytes))
            continue;
        const std::size_t length = bytes.size() < kFrameHead ? 0 : std::size_t(bytes[2]);
        const std::size_t size = length + SerialFrame::kExtraBytes;
        if (bytes.size() < size)
            break; // the rest is still on its way
        const auto tail = bytes.subspan(size - kFrameTail);
        if (!std::ranges::equal(tail.subspan(2, 2), kFrameLineEnd) ||
            BYTES_readLittle<std::uint16_t>(tail.data()) !=
                checksumOf(bytes.subspan(kFrameHead, kFrameWords + length)))
            continue;
        m_begin += size;
        return SerialFrame{BYTES_readLittle<std::uint32_t>(&bytes[4]),
                           BYTES_readLittle<std::uint32_t>(&bytes[8]),
                           bytes.subspan(kFrameHead + kFrameWords, length)};
    }
    std::copy(m_bytes.begin() + m_begin, m_bytes.begin() + m_end, m_bytes.begin());
    m_end -= std::exchange(m_begin, 0);
    return std::nullopt;
}
