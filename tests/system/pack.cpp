/*
 * Tests the packer by round trips, by its size queries and by damaged input. Generated sources
 * range from pure noise to short repeats and include sizes on both sides of 1 << 24, each with a
 * limit on the packed size, so a packer that misses repeats fails although its output unpacks
 * correctly. A result of 0 means refused or not packed. The generators use fixed seeds, so each
 * run sees the same bytes.
 */
#include "system/pack.h"

#include <gtest/gtest.h>
#include <random>

using Bytes = std::vector<std::byte>;

static Bytes noise(std::size_t size)
{
    // Restarts for each call, so a shorter noise is the beginning of a longer one.
    std::mt19937 random(5);
    Bytes bytes(size);
    for (std::byte& byte : bytes)
        byte = std::byte(random());
    return bytes;
}

// The first `period` bytes of noise, over and over.
static Bytes repeating(std::size_t period, std::size_t size)
{
    Bytes bytes = noise(period);
    bytes.reserve(size);
    // Each new byte copies the one a period back, which may itself have been appended here.
    while (bytes.size() < size)
        bytes.push_back(bytes[bytes.size() - period]);
    return bytes;
}

static Bytes text(int lines)
{
    std::string words;
    for (int line = 0; line < lines; ++line)
        words +=
            "player " + std::to_string(line * 7919 % 1000) + " passes to " + std::to_string(line % 11) + "\n";
    const auto bytes = std::as_bytes(std::span(words));
    return {bytes.begin(), bytes.end()};
}

TEST(Pack, unpacks_what_was_packed)
{
    struct Case
    {
        std::string name;
        Bytes source;
        // Shows whether repeats were found: at a distance of 65535 the second half must shrink
        // away, while at 65536 the limit lies above the source size.
        std::size_t mostPacked;
    };
    std::vector<Case> cases = {
        {"one byte", noise(1), 10},
        {"noise", noise(70'000), 70'020},
        {"text", text(3000), 25'000},
        {"noise again beyond the farthest distance", repeating(65'536, 140'000), 140'100},
        {"noise again at the farthest distance", repeating(65'535, 140'000), 65'600},
        {"below the wide header", repeating(1000, (1 << 24) - 1), 1100},
        {"the wide header", repeating(1000, 1 << 24), 1100},
        {"noise that needs the wide header packed", noise((1 << 24) - 1), (1 << 24) + 1000},
    };
    // Distances shorter than the repeat make the unpacker read bytes that it has just written.
    for (std::size_t distance = 1; distance <= 17; ++distance)
    {
        Bytes source = repeating(distance, 50 + distance); // a short repeat, a long one, one at the very end
        // Both noises are the same 40 bytes, so the source ends on a repeat from 440 + distance
        // bytes back.
        for (const Bytes& more : {noise(40), repeating(distance, 400 + distance), noise(40)})
            source.insert(source.end(), more.begin(), more.end());
        cases.push_back({"distance " + std::to_string(distance), source, 110});
    }

    for (const Case& test : cases)
    {
        const Bytes packed = PACK_encode(test.source);
        EXPECT_LE(packed.size(), test.mostPacked) << test.name;
        // The sizes can be read from the packed block alone, so a caller can make room before
        // unpacking.
        EXPECT_EQ(PACK_unpackedsize(packed), test.source.size()) << test.name;
        EXPECT_EQ(PACK_packedsize(packed), packed.size()) << test.name;
        Bytes unpacked(test.source.size());
        EXPECT_EQ(PACK_decode(packed, unpacked), test.source.size()) << test.name;
        EXPECT_TRUE(unpacked == test.source) << test.name;
    }
}

TEST(Pack, measures_what_it_writes)
{
    const Bytes source = text(50), packed = PACK_encode(source);
    // Without room nothing is written and the size needed is returned.
    EXPECT_EQ(PACK_encodeTo(source, {}), packed.size());
    Bytes room(packed.size());
    // One byte too few is a failure, not a shortened block.
    EXPECT_EQ(PACK_encodeTo(source, std::span(room).first(packed.size() - 1)), 0u);
    EXPECT_EQ(PACK_encodeTo(source, room), packed.size());
    EXPECT_EQ(room, packed);
    EXPECT_TRUE(PACK_encode({}).empty());
}

TEST(Pack, leaves_plain_data_alone)
{
    const Bytes plain = text(1);
    Bytes room(1000);
    EXPECT_EQ(PACK_unpackedsize(plain), 0u);
    EXPECT_EQ(PACK_packedsize(plain), 0u);
    EXPECT_EQ(PACK_decode(plain, room), 0u);

    // 19 bytes that would fill 3 GB.
    const unsigned char bomb[] = {0x91, 0xFB, 0xB2, 0xD0, 0x5E, 0,    0,    0,    0,   19,
                                  0x2F, 'x',  1,    0,    0xEE, 0xBB, 0xC1, 0x96, 0x0B};
    // The answer is the same as for plain data, so a caller makes no room for it.
    EXPECT_EQ(PACK_unpackedsize(std::as_bytes(std::span(bomb))), 0u);
}

// Damaged blocks come from downloads and saved games. Whatever is in them, unpacking stays inside the two
// spans: the sanitizer watches the reads, guard bytes the writes.
TEST(Pack, survives_damage)
{
    Bytes source = text(40);
    for (const Bytes& more : {repeating(3, 200), noise(60), repeating(20, 900)})
        source.insert(source.end(), more.begin(), more.end());
    const Bytes packed = PACK_encode(source);

    const auto unpack = [&](std::span<const std::byte> damaged, std::size_t roomSize)
    {
        // A copy of exactly this size on the heap puts the first byte past the end out of bounds,
        // where the sanitizer notices a read.
        const auto cut = std::make_unique<std::byte[]>(damaged.size()); // ends where the block ends
        std::copy(damaged.begin(), damaged.end(), cut.get());
        // The 64 bytes behind the room keep their pattern unless the unpacker writes too far.
        Bytes room(roomSize + 64, std::byte{0xA5});
        const std::size_t size = PACK_decode({cut.get(), damaged.size()}, std::span(room).first(roomSize));
        EXPECT_LE(size, roomSize);
        EXPECT_EQ(std::count(room.end() - 64, room.end(), std::byte{0xA5}), 64);
        return size;
    };

    // A block cut short at any place must be refused as a whole, not unpacked in part.
    for (std::size_t size = 0; size < packed.size(); ++size)
        EXPECT_EQ(unpack(std::span(packed).first(size), source.size()), 0u) << size;
    for (std::size_t room = 0; room < source.size(); ++room)
        EXPECT_EQ(unpack(packed, room), 0u) << room;

    std::mt19937 random(11);
    for (int round = 0; round < 20'000; ++round)
    {
        Bytes damaged = packed;
        // Flips one to three bits. The same bit may be drawn twice, which leaves the block intact
        // again.
        for (unsigned flips = 1 + random() % 3; flips; --flips)
            damaged[random() % damaged.size()] ^= std::byte(1 << random() % 8);
        // The returned size is ignored, as a flipped bit in copied bytes can still unpack; what
        // counts are the checks inside the helper.
        unpack(damaged, source.size() + random() % 40);
    }
}
