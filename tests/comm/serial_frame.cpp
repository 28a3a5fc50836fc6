/*
 * Writes frames with SERIALFRAME_write, compares one with its expected bytes, and reads many back
 * from a long, partly damaged stream. SerialFrameReader is fed through room and add, and next is
 * then called until it yields no more frames.
 */
#include "comm/net/serial_frame.h"

#include <gtest/gtest.h>

namespace
{

std::vector<std::byte> frameOf(std::uint32_t sequence, std::span<const std::byte> packet)
{
    std::vector<std::byte> bytes(packet.size() + SerialFrame::kExtraBytes);
    EXPECT_EQ(SERIALFRAME_write(bytes, {sequence, 7, packet}), bytes.size());
    return bytes;
}

TEST(SerialFrame, hasItsLayout)
{
    const std::byte packet[] = {std::byte('a'), std::byte(0x11)};
    // Four leading bytes, two numbers of four bytes with the lowest first, the packet's two bytes,
    // two more bytes and the line end make 18, so the array of 17 below is one too short.
    const unsigned char expected[] = {'G', 'S', 2, 0xFD, 101,  0,    0,    0,    7,
                                      0,   0,   0, 'a',  0x11, 0xCA, 0x66, '\r', '\n'};
    const auto bytes = frameOf(101, packet);
    EXPECT_TRUE(std::ranges::equal(bytes, std::as_bytes(std::span(expected))));
    std::byte small[17];
    EXPECT_EQ(SERIALFRAME_write(small, {101, 7, packet}), 0u);
}

// Frames of all lengths with other bytes between them. Each odd one has one wrong bit and must not be found.
TEST(SerialFrame, isFoundUnlessDamaged)
{
    std::array<std::byte, 300> content;
    // Every fifth byte is the letter that begins a frame, so packets and filler can contain false
    // starts.
    for (std::size_t i = 0; i < content.size(); ++i)
        content[i] = std::byte(i % 5 ? i : 'G');
    std::vector<std::byte> line;
    for (std::uint32_t i = 0; i < 512; ++i)
    {
        auto frame = frameOf(1000 + i, std::span(content).subspan(i % 45, i / 2));
        if (i % 2)
            frame[i * 7 % frame.size()] ^= std::byte(1 << i % 8);
        line.insert(line.end(), frame.begin(), frame.end());
        line.insert(line.end(), content.begin(), content.begin() + i % 3);
    }

    SerialFrameReader reader;
    std::uint32_t found = 0;
    for (std::span<const std::byte> rest = line; !rest.empty();)
    {
        // Pieces of 1 to 97 bytes cut the frames at changing places: with 97 bytes left it takes
        // 1, with 96 left it takes all 96.
        const std::size_t count = std::min(1 + rest.size() % 97, rest.size());
        ASSERT_GE(reader.room().size(), count);
        std::ranges::copy(rest.first(count), reader.room().begin());
        reader.add(count);
        rest = rest.subspan(count);
        while (const auto frame = reader.next())
        {
            ASSERT_EQ(frame->sequence, 1000 + found);
            ASSERT_EQ(frame->acknowledgement, 7u);
            ASSERT_TRUE(std::ranges::equal(frame->packet, std::span(content).subspan(found % 45, found / 2)));
            found += 2;
        }
    }
    EXPECT_EQ(found, 512u);
}

} // namespace
