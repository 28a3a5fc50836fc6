// The decoders against records written by hand. lab channels --check covers the way through the encoders.

#include "lab/channels/encoded_channel.h"
#include "qvgl/anim/cycle_blend.h"
#include "qvgl/anim/loaded_bank.h"
#include "qvgl/anim/pool.h"
#include "system/angle.h"

#include <gtest/gtest.h>
#include <random>

using namespace QVGLAnim;
using Bytes = std::vector<std::byte>;

namespace
{

// Returns a bank with the record "it". Each list is referred to by the record's field at its offset.
Bytes bankOf(const Bytes& record, const std::map<u32, Bytes>& lists)
{
    Forge::ObjectWriter file;
    const auto at = file.addBytes(record);
    for (const auto& [offset, list] : lists)
        file.refer(at + offset, file.addBytes(list));
    Forge::addBank(file, "bank", {{"it", at}});
    return file.write();
}

struct Sample
{
    float time;
    int slot;
    std::vector<float> values;
};

struct WorkedRecord
{
    const char* name;
    Bytes bank;
    std::vector<Sample> samples; // played in this order by one channel
};

std::vector<float> partsOf(Quaternion q)
{
    return {q.x, q.y, q.z, q.w};
}

std::vector<WorkedRecord> workedRecords()
{
    constexpr float kMiddle = 2048 * 2.0f / 4095 - 1, kSixBits = 2.0f / 63;
    const auto angleCode = [](float radians)
    { return u16(std::lround((radians * kTurnsPerRadian + 0.5f) * 65535)); };
    const auto hinge = [](float y, float w)
    {
        return partsOf(QUAT_rotation({0, 0, 1}, -0.2f * kTurnsPerRadian) * Quaternion{0, y, 0, w} *
                       QUAT_rotation({1, 0, 0}, 0.3f * kTurnsPerRadian));
    };
    return {
        {"three values of 4 bits, lower half first",
         bankOf(bytes(u16(10), u16(0), 0, u16(3), u16(8), u16(9), u16(10)),
                {{4, bytes(u16(3), u8(4), u8(0), -1.f, 1.f, 10.f, 0.f, 2.f, 20.f, 0.f, 1.f, 30.f, //
                           u8(0x21), u8(0xF3), u8(0x54), u8(0x06))}}),
         {{2, 8, {13, 34, 39}},
          {1, 8, {10, 24, 33}},
          {1.25f, 8, {10.75f, 26.5f, 34.5f}},
          {-5, 8, {10, 20, 30}}}},
        {"a stream with keys at the frames 0, 4 and 10",
         bankOf(bytes(u16(12), u16(0), 0, 0, u16(3), u16(8)),
                {{4, bytes(u16(1), u8(16), u8(0), 0.f, 1.f, 0.f, u16(1000), u16(300))},
                 {8, bytes(u16(4), u16(10))}}),
         {{2, 8, {500}}, {10, 8, {1300}}, {20, 8, {1300}}, {7, 8, {1150}}}},
        {"six floats in blocks of four, and a constant",
         bankOf(bytes(u16(21), u16(0), 0, 0, u16(6), u16(1), u8(2), u8(1), u16(0), //
                      100.f, 255.f, u16(0), u16(65535), // a delta is 2 * code - 255
                      u16(257), u8(128), u8(129), u8(130), u8(0), u16(2570), u8(127), u8(0), u16(9), 7.f),
                {{4, bytes(u16(8))}}),
         {{3, 8, {110, 7}},
          {1, 8, {102, 7}},
          {3.5f, 8, {110, 7}},
          {4.5f, 8, {109.5f, 7}},
          {5.25f, 8, {109, 7}}}},
        {"four parts with w spread over the others",
         bankOf(bytes(u16(18), u16(0), u16(2), u8(1), u8(1), 0, 0, u8(2), u8(0), 0, 0, -1, -1, //
                      u16(0x8008), u16(0x8008), u16(0x8008), u8(32 << 2 | 1), u8(31 << 2 | 2),
                      u8(33 << 2 | 3), //
                      u8(1), u16(0xFFF0), u16(0x8000), u16(0x000F)),
                {{12, bytes(u8(0))}}),
         {{0, 4, {kMiddle, kMiddle, kMiddle, 2184 * 2.0f / 4095 - 1}},
          {1,
           4,
           {kMiddle + 32 * kSixBits - 1, kMiddle + 31 * kSixBits - 1, kMiddle + 33 * kSixBits - 1,
            2184 * 2.0f / 4095 + 27 * kSixBits - 2}},
          {1, 16, {1, kMiddle, -1, 15 * 2.0f / 4095 - 1}}}},
        {"three parts: the sign of w, and a delta that overshoots",
         bankOf(bytes(u16(17), u16(0), u16(2), u8(1), u8(0), 0, 0, u8(2), u8(0),      //
                      u16(32768), u16(32768), u16(32768), u16(65535), u16(0), u16(0), //
                      u16(26214 << 1 | 1), u16(32768), u16(32768), u8(64 << 1), u8(0), u8(0)),
                {{12, bytes(u8(0))}}),
         {{0, 4, {0.6f, 0, 0, -0.8f}}, {1, 4, {1, 0, 0, 0}}}},
        {"a hinge about y between fixed angles",
         bankOf(bytes(u16(19), u16(0), u16(2), u8(1), u8(1), 0, 0, angleCode(0.3f), angleCode(-0.2f), //
                      u16(0), u16(0), u16(65535), u16(65535), u16(1), u8(204), u8(230), u8(0x96)),
                {{12, bytes(u8(0))}}),
         {{0, 4, hinge(0.6f, 205 / 255.f)}, {1, 4, hinge(0.8f, 205 / 255.f - 0.2f)}}},
        {"half-floats with linked vectors",
         []
         {
             Forge::ObjectWriter file;
             const auto vectors = file.addBytes(bytes(u16(23), u16(0), 0, 0, 0, u16(2), u8(1), u8(0), 0, 0, 0,
                                                      0, 0, 1.f, 2.f, 3.f, 0, //
                                                      u16(-2), u16(0), u16(2), u16(4), u16(4), u16(4)));
             file.refer(vectors + 12, file.addBytes(bytes(u16(8))));
             const auto at = file.addBytes(bytes(u16(22), u16(0), 0, 0, 0, 0, u16(2), u8(1), u8(0), //
                                                 u16(0x7F80), u16(0x7F00), u16(0xFF00), u16(0x7E00), 0, 0));
             file.refer(at + 12, file.addBytes(bytes(u8(0))));
             file.refer(at + 16, vectors);
             Forge::addBank(file, "bank", {{"it", at}});
             return file.write();
         }(),
         {{0, 4, {1.5f, 1, -1, 0.5f, -2, 0, 6}},
          {0.5f, 4, {0.75f, 0.5f, -0.5f, 0.25f, 1, 4, 9}},
          {1.5f, 4, {0, 0, 0, 0, 4, 8, 12}}}},
    };
}

} // namespace

TEST(CompressedChannels, decode_records_written_by_hand)
{
    for (const WorkedRecord& worked : workedRecords())
    {
        const LoadedBank loaded(worked.bank);
        ASSERT_TRUE(loaded.bank) << worked.name;
        const auto channel = loaded.play("it");
        for (const Sample& sample : worked.samples)
        {
            std::array<BonePose, 2> pose;
            ASSERT_TRUE(channel->EvaluateMasked(sample.time, pose, nullptr));
            for (std::size_t i = 0; i < sample.values.size(); ++i)
                EXPECT_NEAR(slotsOf(pose)[std::size_t(sample.slot) + i], sample.values[i], 0.0002f)
                    << worked.name << " at " << sample.time << ", value " << i;
        }
    }
}

// The sanitizers watch what the accepted ones read and write.
TEST(CompressedChannels, damaged_records_are_refused_or_harmless)
{
    const ObjectLog log;
    std::minstd_rand random;
    for (const WorkedRecord& worked : workedRecords())
    {
        int refused = 0;
        for (int i = 0; i < 600; ++i)
        {
            Bytes damaged = worked.bank;
            damaged[64 + random() % 120] = std::byte(random() % 2 ? random() % 24 : random());
            const LoadedBank loaded(damaged);
            refused += !loaded.bank;
            if (!loaded.bank || loaded.bank->recordCount == 0)
                continue;
            const BoneMask mask = 1;
            std::vector<BonePose> pose(2);
            if (const auto channel = QVGLANIM_createChannel(loaded.bank->record(0)))
                for (const float time : {-3.f, 1.5f, 1e9f, 0.5f})
                    channel->EvaluateMasked(time, pose, time > 1 ? nullptr : &mask);
        }
        EXPECT_GT(refused, 10) << worked.name;
    }
}

TEST(CompressedChannels, count_seconds_and_reuse_their_pool_blocks)
{
    Forge::BoneKeys keys;
    for (int frame = 0; frame < 20; ++frame)
        keys.translations[0].push_back({float(frame), 0, 0});
    const Lab::EncodedChannel fixed(RecordType::fixedVectors, keys, {.framesPerSecond = 30});
    const auto channel = fixed.play();
    channel->SetTimeInSeconds(true);
    std::array<BonePose, 1> pose;
    channel->EvaluateMasked(0.5f, pose, nullptr);
    EXPECT_NEAR(pose[0].translation.x, 15, 0.001f);

    const Lab::EncodedChannel packed(RecordType::packedVectors, keys);
    packed.play();
    const std::size_t used = PoolUsed();
    EXPECT_EQ(packed.play()->GetLength(), 20);
    EXPECT_EQ(PoolUsed(), used);
}

TEST(CycleBlend, wraps_counts_and_turns)
{
    EXPECT_EQ(QVGLANIM_wrapRange(-1, 0, 10), 9);
    EXPECT_EQ(QVGLANIM_wrapRange(25, 0, 10), 5);
    EXPECT_EQ(QVGLANIM_countCycles(25, 0, 10), 2);
    EXPECT_EQ(QVGLANIM_countCycles(-1, 0, 10), -1);
    EXPECT_FLOAT_EQ(QVGLANIM_turnBetween({0, 0, 1}, {1, 0, 0}).y, std::sqrt(0.5f));
    EXPECT_FLOAT_EQ(QVGLANIM_turnBetween({1, 0, 0}, {0, 0, 1}).y, -std::sqrt(0.5f));
}

TEST(CycleBlend, turns_the_motion_by_what_each_cycle_turns)
{
    // The root's y axis is its facing, which goes from +z to +x. The motion is always (0, 2).
    const Quaternion facingZ = QUAT_rotation({1, 0, 0}, 0.25f);
    const Lab::EncodedChannel clip(
        RecordType::packedFloats, {{{0, {facingZ, QUAT_rotation({0, 1, 0}, 0.25f) * facingZ}}}, {}, {0, 10}});
    const LoadedBank motion(
        bankOf(bytes(u16(10), u16(0), 0, u16(1), u16(1)), {{4, bytes(u16(1), u8(8), u8(0), 0.f, 0.f, 2.f)}}));
    const struct
    {
        Skeleton head = {.boneCount = 1};
        SkeletonBone root = {.parent = -1};
    } body;
    const Record *const clips[] = {&clip.record(), &clip.record()}, *const motions[] = {
                                                                        &motion.bank->record(0),
                                                                        &motion.bank->record(0)};
    const CycleRecord cycle = {{}, 11, 0, CycleRecord::kStartsAtFirstFrame, 0, 5, 5},
                      cycles[] = {cycle, cycle};
    CycleBlendController blend;
    blend.skeleton = &body.head;
    blend.clips = clips;
    blend.cycles = cycles;
    blend.motions = motions;
    blend.SetBlend(0.5f);
    for (const auto [time, x, z] :
         {std::array<float, 3>{0, 0, 2}, {1, 2, 0}, {9, 2, 0}, {11, 0, -2}, {8, 2, 0}})
    {
        std::array<float, 2> ground;
        ASSERT_TRUE(blend.Evaluate(time, ground));
        EXPECT_NEAR(ground[0], x, 0.01f) << time;
        EXPECT_NEAR(ground[1], z, 0.01f) << time;
    }
    EXPECT_EQ(blend.GetMotion({.wanted = 0, .direction = 1}), 0.5f);
}
