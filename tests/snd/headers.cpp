/*
 * Checks the readers of tag lists and stream headers on bytes written out by hand. A list is read
 * entry by entry with next, tag and value, while SND_parseStreamHeader takes a header whole or
 * returns nothing.
 */
#include "snd/codec/header.h"

#include "snd/sound.h"

TEST(SoundTags, have_values_of_any_length)
{
    // An entry is a tag, a length and a big-endian signed value: 6, 3, 0xFF, 0xFF, 0xFE gives -2.
    // A length of 0xFF means that four bytes of length follow, here 2 before 0x1234. Five bytes
    // are too many for a value, so tag 8 gives 0, and the 10 behind the closing 0xFF isn't read.
    const auto data = bytes({0xFC, 5, 1, 0x80, 0xFD, 6, 3,    0xFF, 0xFF, 0xFE, 7, 0,    8,    5,    1, 2,
                             3,    4, 5, 0xFE, 0xFC, 9, 0xFF, 0,    0,    0,    2, 0x12, 0x34, 0xFF, 10});
    const std::pair<int, int> expected[] = {{5, -128}, {kSndTagMarker, -128}, {6, -2},    {7, 0},
                                            {8, 0},    {kSndTagNext, 0},      {9, 0x1234}};
    SndTagReader list(data);
    for (const auto& [tag, value] : expected)
    {
        EXPECT_TRUE(list.next());
        EXPECT_EQ(list.tag(), tag);
        EXPECT_EQ(list.value(), value) << tag;
    }
    EXPECT_FALSE(list.next());
    EXPECT_FALSE(list.next()); // stays at the end
    EXPECT_FALSE(list.isCut());

    // The last one claims a length of 0x7FFFFFFF with a single byte behind it, so adding that
    // length to a position must not overflow.
    for (const auto& cut :
         {bytes({}), bytes({5}), bytes({5, 2, 0}), bytes({5, 0xFF, 0x7F, 0xFF, 0xFF, 0xFF, 0})})
    {
        SndTagReader broken(cut);
        EXPECT_FALSE(broken.next());
        EXPECT_TRUE(broken.isCut());
    }
}

TEST(StreamHeaders, come_in_two_kinds)
{
    const auto plain = SND_parseStreamHeader(
        bytes({'P',  'T', 0, 0,  0x82, 1,  2,    0x84, 2,    0xAC, 0x44, 0x85, 3, 1, 0, 0,
               0xA0, 1,   8, 19, 1,    90, 0x9C, 2,    0x10, 0,    0x99, 3,    7, 8, 9, 0xFF}),
        4);
    ASSERT_TRUE(plain);
    EXPECT_EQ(plain->format, (SndStreamFormat{SndCodec::pcm16, 2, 44100}));
    EXPECT_EQ(plain->sampleCount, 65536);
    EXPECT_FALSE(plain->bigEndian);
    EXPECT_EQ(plain->setup.send, 90);
    // Tag 0x9C holds 0x1000, which is 4096, and moves only the first channel; the second keeps its
    // 8192.
    EXPECT_EQ(plain->setup.angles[0], -8192 + 4096);
    EXPECT_EQ(plain->setup.angles[1], 8192);
    EXPECT_EQ(plain->setup.timeMarks[1], bytes({7, 8, 9}));

    // No tag gives a codec, channels or rate here, so the format below is the default of this
    // kind.
    const auto other = SND_parseStreamHeader(bytes({'G', 'S', 'T', 'R', 0, 0, 0, 0, 19, 1, 90, 0xFF}), 2);
    ASSERT_TRUE(other);
    EXPECT_EQ(other->format, (SndStreamFormat{SndCodec::adpcm, 1, 48000}));
    EXPECT_TRUE(other->bigEndian);
    EXPECT_EQ(other->setup.send, 0);
    EXPECT_EQ(other->setup.revision, 2);

    for (const auto& damaged :
         {bytes({}), bytes({'P', 'T', 0}), bytes({'P', 'T', 0, 0}), bytes({'P', 'T', 0, 0, 0x82, 1, 7, 0xFF}),
          bytes({'P', 'T', 0, 0, 0x84, 1, 0, 0xFF}), bytes({'P', 'T', 0, 0, 0xA0, 1, 23, 0xFF}),
          bytes({'G', 'S', 'T', 'R', 0, 0xFF})})
        EXPECT_FALSE(SND_parseStreamHeader(damaged, 2)) << damaged.size();
}
