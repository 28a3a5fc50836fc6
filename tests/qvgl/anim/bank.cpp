#include "qvgl/anim/loaded_bank.h"

#include <gtest/gtest.h>
#include <random>

using namespace QVGLAnim;

namespace
{

// Bone 0 turns and moves, bone 1 rests, bone 2 turns by angles.
const auto kTrack = bytes(u16(0), u16(7), 6, 10, 3,                         //
                          2, 0, 2, 0, 1, 1, 2, 0, 2, 0, 1, 1,               // the program, twice
                          0.f, 0.f, 0.f, 1.f, 0.f, 0.f, 0.f, 0.f, 0.f, 0.f, //
                          0.f, 1.f, 0.f, 0.f, 10.f, 0.f, 0.f, 90.f, 0.f, 0.f, 0.f, 1.f, 0.f, 0.f, 20.f, 0.f,
                          0.f, 180.f, 0.f, 0.f);
const auto kEvents = bytes(u16(1), u16(0), 3, 0, 1.f, 10, 0, 1, 2.f, 20, 0, 0, 3.f, 30, 0);
// Bone 1's weight.
const auto kSamples = bytes(u16(2), u16(0), u16(1), u16(3), u16(23), u16(0), 0.f, 0.5f, 1.f);
// Five frames with a key every second one; times wrap.
const auto kAngles = bytes(u16(14), u16(0), u16(5), u16(0), u8(18), u8(2), u16(0), u8(0), u8(51), u8(255));
// One bit goes to byte 0, four bits to the two bytes at 2, a word to 4.
const auto kFields = bytes(u16(16), u16(0), u16(9), u16(2), u8(3), u8(9), u16(0), u16(2 << 13 | 1 << 11 | 2),
                           u16(5 << 13 | 3 << 11 | 4), 0.f, u8(0xA8), 1000, 4.f, u8(0x78), 2000);

// Each record under its name, and "all": a clip of all, at 30 frames a second.
std::vector<std::byte> makeBank(const std::vector<std::byte>& fields = kFields)
{
    Forge::ObjectWriter file;
    std::map<std::string, Forge::ObjectWriter::At> records;
    for (const auto& [name, record] : {std::pair("track", &kTrack),
                                       {"events", &kEvents},
                                       {"samples", &kSamples},
                                       {"angles", &kAngles},
                                       {"fields", &fields}})
        records[name] = file.addBytes(*record);
    const auto properties = file.addBytes(bytes(1, u16(1), u16(0), 30));
    const auto clip = file.addBytes(bytes(u16(15), u16(8), 0, u16(records.size()), u16(60)));
    file.refer(clip + 4, properties);
    for (const auto& [name, at] : records)
        file.refer(file.addBytes(bytes(0), 4), at);
    records["all"] = clip;

    Forge::addBank(file, "bank", records);
    return file.write();
}

// All that a channel gives at a time.
std::string playAt(Controller& channel, float time)
{
    std::array<BonePose, 3> pose;
    pose[1].weight = -1;
    std::string all;
    const auto add = [&](const char* format, auto... values)
    {
        char text[100];
        std::snprintf(text, sizeof text, format, values...);
        all += text;
    };
    if (channel.EvaluateMasked(time, pose, nullptr))
        add("y%.2f x%.1f w%.2f x%.2f ", double(pose[0].rotation.y), double(pose[0].translation.x),
            double(pose[1].weight), double(pose[2].rotation.x));
    if (const auto angle = channel.SampleAngle(time))
        add("angle %.0f ", double(*angle));
    KeyFields fields{};
    if (channel.SampleRecord(time, fields))
        add("fields %d %d %d ", int(fields[0]), int(fields[2]), int(fields[4]) + 256 * int(fields[5]));
    const std::function<void(const BankEvent&)> callbacks[] = {[&](const BankEvent& event)
                                                               { add("event %d ", int(event.data[0])); }};
    channel.UpdateEvents(time - 1, time, callbacks);
    return all;
}

} // namespace

TEST(AnimationBank, plays_every_kind_of_record)
{
    const LoadedBank loaded(makeBank());
    ASSERT_TRUE(loaded.bank);
    EXPECT_EQ(QVGLANIM_findChannelByName(*loaded.bank, "al"), -1);
    EXPECT_EQ(loaded.play("track")->GetDataId(), 7);
    const auto clip = loaded.play("all");
    EXPECT_EQ(playAt(*clip, -1), "y0.00 x0.0 w0.00 x0.00 angle 36 fields 1 5 1000 ");
    EXPECT_EQ(playAt(*clip, 0.5f), "y-0.71 x5.0 w0.25 x0.38 angle -162 fields 1 5 1000 ");
    EXPECT_EQ(playAt(*clip, 1), "y1.00 x10.0 w0.50 x0.71 angle -144 fields 1 5 1000 event 10 ");
    EXPECT_EQ(playAt(*clip, 2), "y1.00 x20.0 w1.00 x1.00 angle -108 fields 1 5 1000 "); // 20 has no callback
    EXPECT_EQ(playAt(*clip, 5), "y1.00 x20.0 w1.00 x1.00 angle -144 fields 0 15 2000 ");

    const auto later = [](const KeyFields& fields) { return fields[0] == std::byte(0); };
    EXPECT_EQ(clip->FindNextKey(1, later), 4);
    clip->SetTimeInSeconds(true);
    EXPECT_EQ(clip->GetLength(), 2);
    EXPECT_NEAR(clip->FindNextKey(0, later).value(), 4 / 30.0f, 0.0001f);

    BoneMask mask;
    mask.set(2);
    std::array<BonePose, 3> pose;
    loaded.play("track")->EvaluateMasked(1, pose, &mask);
    EXPECT_EQ(pose[0].translation, Vector3());
    EXPECT_NEAR(pose[2].rotation.x, 0.70711f, 0.0001f);
}

TEST(AnimationBank, refuses_records_that_no_channel_plays)
{
    const ObjectLog log;
    std::vector<std::byte> file = makeBank();
    file[64] = std::byte(9); // the first record's type
    EXPECT_FALSE(LoadedBank(file).bank);
    // One key with a field of 64 bits.
    EXPECT_FALSE(LoadedBank(makeBank(bytes(u16(16), u16(0), u16(9), u16(1), u8(1), u8(12),
                                           u16(6 << 13 | 3 << 11), 0.f, -1, -1)))
                     .bank);
    EXPECT_EQ(log.text, "DynamicLoader - bank has an animation of type 9, which no channel plays: refused\n"
                        "DynamicLoader - bank has keys with misplaced fields: refused\n");
}

// Whatever a bank holds, it is refused or can be played: the sanitizers watch.
TEST(AnimationBank, refuses_damaged_banks)
{
    const ObjectLog log; // thousands of refusals
    const std::vector<std::byte> good = makeBank();
    std::mt19937 random(1);
    int refused = 0;
    for (int i = 0; i < 5000; ++i)
    {
        std::vector<std::byte> bad = good;
        bad[64 + random() % 700] = std::byte(random() % 4 ? random() % 32 : random());
        const LoadedBank loaded(bad);
        refused += !loaded.bank;
        for (int record = 0; loaded.bank && record < int(loaded.bank->recordCount); ++record)
            if (const auto channel = QVGLANIM_createChannel(loaded.bank->record(record)))
                for (const float time : {-3.f, 0.f, 1.5f, 1000.f})
                    playAt(*channel, time);
    }
    EXPECT_GT(refused, 500);
}
