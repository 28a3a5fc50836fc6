/*
 * Times packing, unpacking, a checksum and a random draw against a limit stated with each. The
 * first three build the same kind of mixed data before their loop starts, so that only the call
 * under test is timed. Their rates count unpacked bytes, whichever way the data goes.
 */
#include "system/pack.h"
#include "hot_path.h"
#include "system/crc16.h"
#include "system/random.h"

// 8 MB as the game's files are mixed: tables of floats, text, records that differ in a few fields, and sound
// or packed pictures, which look like noise.
static std::vector<std::byte> gameData()
{
    std::vector<std::byte> data;
    Random32 random;
    const auto add = [&](const void* from, std::size_t size)
    {
        const auto* bytes = static_cast<const std::byte*>(from);
        data.insert(data.end(), bytes, bytes + size);
    };
    // The size is tested only between rounds, so the result runs past 8,388,608 bytes by up to one
    // round of roughly 200,000 bytes.
    while (data.size() < 8 << 20)
    {
        float angle = float(random.next() % 100);
        for (int frame = 0; frame < 4000; ++frame) // a curve with rests, as motion has
        {
            // The first 50 of every 150 frames repeat the row before: frames 150 to 199 rest, and
            // 200 to 299 add up to 63/256 each.
            if (frame / 50 % 3 != 0)
                angle += float(random.next() % 64) / 256;
            const float row[4] = {angle, -angle / 2, 0, 1};
            add(row, sizeof row);
        }

        static const char* const kWords[] = {"player", "=",    "position", "0.25", "team",  "\n",
                                             "speed",  "ball", "\t",       "100",  "crowd", "near post "};
        for (int word = 0; word < 8000; ++word)
        {
            const std::string_view text = kWords[random.next() % std::size(kWords)];
            add(text.data(), text.size());
            add(" ", 1);
        }

        // Seven 32-bit fields and 20 bytes make 48 bytes without padding. The record lives outside
        // the loop, so what a player doesn't overwrite repeats from the one before.
        struct
        {
            std::uint32_t id, team, flags, links[4];
            std::uint8_t skill[20];
        } record = {};
        for (int player = 0; player < 1500; ++player)
        {
            record.id = std::uint32_t(player) + 20'000;
            record.team = std::uint32_t(player) / 23;
            record.links[random.next() % 4] = random.next() % 1000;
            // The places are drawn with repetition, so at most 8 of the 20 bytes change.
            for (int field = 0; field < 8; ++field)
                record.skill[random.next() % 20] = std::uint8_t(50 + random.next() % 50);
            add(&record, sizeof record);
        }

        for (int word = 0; word < 5000; ++word)
        {
            const std::uint32_t noise = random.next();
            add(&noise, sizeof noise);
        }
    }
    return data;
}

HOT_PATH("pack: unpack game data", at_least(1, "GB/s"))
{
    const std::vector<std::byte> data = gameData(), packed = PACK_encode(data);
    // Allocated once at the full unpacked size, so the loop pays for no allocation.
    std::vector<std::byte> room(data.size());
    for (auto _ : state)
        if (PACK_decode(packed, room) != data.size())
            state.SkipWithError("damaged");
    state.SetBytesProcessed(state.iterations() * std::int64_t(data.size()));
}

HOT_PATH("pack: pack game data", at_least(20, "MB/s"))
{
    const std::vector<std::byte> data = gameData();
    for (auto _ : state)
        benchmark::DoNotOptimize(PACK_encode(data));
    state.SetBytesProcessed(state.iterations() * std::int64_t(data.size()));
}

HOT_PATH("crc16: sum game data", at_least(1, "GB/s"))
{
    const std::vector<std::byte> data = gameData();
    for (auto _ : state)
        benchmark::DoNotOptimize(CRC16_compute(data, kCrc16Start));
    state.SetBytesProcessed(state.iterations() * std::int64_t(data.size()));
}

HOT_PATH("random: 16-bit draw", at_most(10, "ns"))
{
    for (auto _ : state)
        benchmark::DoNotOptimize(RAND_next16());
}
