/*
 * Checks the speakers through the interface they share: write takes interleaved samples and
 * position counts frames heard. The file speaker has no clock and is compared byte by byte with a
 * whole WAV file. The others must let time pass before their position reaches what was written.
 */
#include "platform/loudspeaker.h"

#include "file/folder.h"
#include "platform/clock.h"

#include <gtest/gtest.h>

TEST(Loudspeaker, writes_a_file)
{
    const TestFolder folder;
    const std::int16_t samples[] = {1, -2, 3, -4, 5, -6};
    {
        const auto file = LOUDSPEAKER_file(folder.path("a.wav"), 22050, 2);
        ASSERT_TRUE(file);
        EXPECT_FALSE(file->hasClock());
        file->write(std::span(samples).first(2));
        // The two writes must join without a gap: six samples in two channels make position 3.
        file->write(std::span(samples).subspan(2));
        EXPECT_EQ(file->position(), 3u);
    }
    // Sizes are little-endian: 12 bytes of samples, 48 = 36 + 12 after the first eight bytes, and
    // 0x00015888 = 88200 = 22050 × 4 bytes a second.
    const unsigned char expected[] = {
        'R', 'I', 'F', 'F', 48, 0,    0,    0, 'W',  'A',  'V',  'E', 'f',  'm',  't', ' ', 16,   0,   0,
        0,   1,   0,   2,   0,  0x22, 0x56, 0, 0,    0x88, 0x58, 1,   0,    4,    0,   16,  0,    'd', 'a',
        't', 'a', 12,  0,   0,  0,    1,    0, 0xFE, 0xFF, 3,    0,   0xFC, 0xFF, 5,   0,   0xFA, 0xFF};
    std::ifstream written(folder.path("a.wav"), std::ios::binary);
    const std::string text{std::istreambuf_iterator<char>(written), {}};
    EXPECT_EQ(text, std::string(reinterpret_cast<const char*>(expected), sizeof expected));
    EXPECT_FALSE(LOUDSPEAKER_file(folder.path("none/a.wav"), 22050, 2));
}

// Both a machine without a sound card and one whose card only counts hear 100 ms in 100 ms.
TEST(Loudspeaker, hears_by_the_clock)
{
    for (const bool silent : {true, false})
    {
        const auto speaker = silent ? LOUDSPEAKER_silent(48000, 2) : LOUDSPEAKER_open(48000, 2);
        ASSERT_TRUE(speaker);
        const std::uint64_t begin = PLATFORM_nanoseconds();
        EXPECT_EQ(speaker->position(), 0u);
        speaker->write(std::vector<std::int16_t>(4800 * 2));
        const std::uint64_t atOnce = speaker->position();
        if (PLATFORM_nanoseconds() - begin < 50'000'000) // a busy machine may have heard it all by now
        {
            EXPECT_LT(atOnce, 4800u);
        }
        // Gives up after about five seconds, so a stuck position fails the test instead of hanging
        // it.
        for (int i = 0; i < 5000 && speaker->position() < 4800; ++i)
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        EXPECT_EQ(speaker->position(), 4800u);
        EXPECT_FALSE(speaker->isLost());
    }
}
