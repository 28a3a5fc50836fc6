/*
 * Checks the sound decoders against data written by hand and against the encoder. Bits puts LPC
 * frames together bit by bit, so that the expected samples follow from the codes. The Codecs tests
 * pack a made-up voice with SND_encode, open it as a source and pull blocks out of it, to measure
 * the error, the seam of a loop and the behaviour on damaged data. Fixed seeds give each run the
 * same input.
 */
#include "snd/codec/adpcm.h"
#include "snd/codec/encode.h"
#include "snd/codec/lpc.h"
#include "snd/codec/source.h"
#include "snd/sound.h"
#include "system/print.h"

#include <random>

using Bytes = std::vector<std::byte>;
using Samples = std::vector<std::int16_t>;

// Words of "0" and "1" in reading order, and numbers, the low bit first.
class Bits
{
public:
    Bits& operator<<(std::string_view bits)
    {
        for (const char bit : bits)
            if (bit != ' ')
                put(bit == '1');
        return *this;
    }
    Bits& number(int value, int size)
    {
        for (int i = 0; i < size; ++i)
            put(value >> i & 1);
        return *this;
    }
    Bits& zeros(int count)
    {
        while (count-- > 0)
            put(0);
        return *this;
    }
    // Makes the next bit open a new byte; the unused bits of the last one are already 0. Needed
    // before bytes are appended to data directly, which m_used does not notice.
    Bits& align()
    {
        m_used = 0;
        return *this;
    }
    Bytes data;

private:
    void put(int bit)
    {
        if (m_used == 0)
            data.emplace_back();
        data.back() |= std::byte(bit << m_used);
        m_used = (m_used + 1) % 8;
    }
    int m_used = 0;
};

static std::vector<float> decodeLpc(const Bytes& data, int samples, bool framed)
{
    SndLpcDecoder decoder;
    decoder.setFramed(framed);
    EXPECT_TRUE(decoder.open(data, samples, true));
    // Has room for 50 samples more than asked for and is cut to what was read, so that a decoder
    // that gives too many or too few shows in the size.
    std::vector<float> out(std::size_t(samples) + 50);
    out.resize(std::size_t(decoder.read(out)));
    return out;
}

// No filter, so that the excitation is heard as it is: reflections of 0, an amplitude of 8.
static void beginPlainFrame(Bits& bits, bool manyLevels)
{
    // The first value goes with the kind of excitation: 0 for many levels, 32 for three. Both mean
    // a reflection of 0, as do 0 for the next three values and 16 for the rest.
    bits.number(manyLevels ? 0 : 32, 6);
    for (int k = 1; k < kLpcOrder; ++k)
        bits.number(k < 4 ? 0 : 16, SND_lpcCoefficientBits(k));
}

TEST(Lpc, reads_each_code_of_the_excitation)
{
    Bits bits;
    bits.number(0, 1).number(0, 4).number(0, 4).number(0, 6); // full rate, 32, 8, 1.04
    beginPlainFrame(bits, true);
    // lag 108, no gain, the lowest amplitude
    bits.zeros(18) << "10 01 00 1100 100 101 1100 011"; // 1 -1 0 -2 (other set) -2 2 -3 1
    bits << "11111110 110 1"
         << "1111110 0 0";               // 9 (other set) -7
    bits << "1111111";                   // a run: behind the other set, 7 + 63 zeros
    bits.number(63, 6) << "11111101 00"; // 6, 0 (other set)
    // Ten values, the run of 70, the 6 and the 0 after it fill places 0 to 81, so 26 ones remain
    // up to the 108 of the subframe.
    for (int i = 11 + 70 + 1; i < 108; ++i)
        bits << "10";
    for (int subframe = 1; subframe < 4; ++subframe)
    {
        // The 18 bits at the head of a subframe are 8 of lag, 4 of gain and 6 of amplitude. The
        // highest gain, 15, brings back the 108 samples before unchanged, and the two runs of 70
        // zeros add nothing to them.
        bits.zeros(8).number(15, 4).number(0, 6); // repeats the subframe before
        bits << "11111111";
        bits.number(63, 6) << "11111111";
        bits.number(63, 6); // longer than the subframe
    }
    const std::vector<float> out = decodeLpc(bits.data, 432, false);
    ASSERT_EQ(out.size(), 432u);
    const std::vector<float> expected = {1, -1, 0, -2, -2, 2, -3, 1, 9, -7, 0};
    for (std::size_t subframe = 0; subframe < 432; subframe += 108)
    {
        for (std::size_t i = 0; i < expected.size(); ++i)
            EXPECT_NEAR(out[subframe + i], expected[i] * 8, 0.001) << subframe + i;
        EXPECT_NEAR(out[subframe + 80], 48, 0.001);
        EXPECT_NEAR(out[subframe + 81], 0, 0.001);
        EXPECT_NEAR(out[subframe + 107], 8, 0.001);
    }
}

TEST(Lpc, reads_half_rate_frames_with_a_patch)
{
    Bits bits;
    bits.number(0xEE, 8).number(1, 1).number(0, 4).number(0, 4).number(0, 6);
    beginPlainFrame(bits, false);    // three levels
    // After the head come two flags: 1 for odd positions, and 1 to leave the others at 0. Then 11
    // is 2, 0 is 0 and 10 is -2, and 51 zeros complete the 54 codes, half of 108.
    bits.zeros(18) << "1 1 11 0 10"; // odd positions, the others stay 0
    bits.zeros(51);
    bits.zeros(18) << "0 0 11"; // samples at even positions, the interpolated ones between them, half as loud
    bits.zeros(53);
    for (int subframe = 2; subframe < 4; ++subframe)
        bits.zeros(18).zeros(2 + 54);
    bits.align();
    // Numbers take two bytes, the high one first: 1 and 174 give place 430. The third sample would
    // land on 432, past the end of the frame, and must not appear.
    for (const int byte : {1, 174, 0, 3, 0x12, 0x34, 0xFF, 0xFE, 0x00, 0x07, 0}) // 430, 3 samples, next flag
        bits.data.push_back(std::byte(byte));

    const std::vector<float> out = decodeLpc(bits.data, 432, true);
    ASSERT_EQ(out.size(), 432u);
    // The lone pulse at 108 is 2 times 8, halved to 8. Places 1, 3 and 5 away from it get one tap
    // each, and 7 away is out of reach.
    const std::pair<std::size_t, float> expected[] = {{0, 0},
                                                      {1, 16},
                                                      {2, 0},
                                                      {5, -16},
                                                      {108, 8},
                                                      {109, 8 * kLpcTaps[0]},
                                                      {111, 8 * kLpcTaps[1]},
                                                      {113, 8 * kLpcTaps[2]},
                                                      {115, 0},
                                                      {430, 0x1234},
                                                      {431, -2}};
    for (const auto& [place, sample] : expected)
        EXPECT_NEAR(out[place], sample, 0.001) << place;
}

TEST(Adpcm, predicts_from_two_samples)
{
    // 8 times 1 and -1 unfiltered; then by the last sample alone; then a raw block that sets both.
    Bytes data = bytes({0x09, 0x1F, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0x01});
    // A header byte has the filter in its high half and the scale in its low half: 9 gives steps
    // of 8, 12 gives steps of 1. The 14 bytes behind it are 28 samples, the high half of a byte
    // first.
    const Bytes second = bytes({0x1C, 0x10, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});
    data.insert(data.end(), second.begin(), second.end());
    // Behind the mark stand the last sample and the one before it, 100 and 50. The next block
    // predicts from these, although the raw samples end in zeros. The first raw sample is 0x8000,
    // or -32768.
    Bytes raw = bytes({0xEE, 0, 100, 0, 50});
    raw.resize(kAdpcmRawBytes);
    raw[5] = std::byte(0x80);
    data.insert(data.end(), raw.begin(), raw.end());
    const Bytes third = bytes({0x2C, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});
    data.insert(data.end(), third.begin(), third.end());

    SndAdpcmDecoder decoder;
    ASSERT_TRUE(decoder.open(data, 4 * 28));
    EXPECT_FALSE(decoder.open(data, 28)); // some bytes of the data aren't used
    // The refused call has left the first data open, so its 112 samples can still be read: 30 and
    // then 82.
    std::vector<float> out(200);
    EXPECT_EQ(decoder.read(std::span(out).first(30)), 30); // across a block
    EXPECT_EQ(decoder.read(std::span(out).subspan(30)), 82);
    EXPECT_EQ(out[0], 8);
    EXPECT_EQ(out[1], -8);
    EXPECT_EQ(out[27], 8);
    EXPECT_EQ(out[28], 8 * 0.9375f + 1);
    EXPECT_EQ(out[29], out[28] * 0.9375f);
    EXPECT_EQ(out[56], -32768);
    EXPECT_EQ(out[84], 100 * 1.796875f - 50 * 0.8125f);
}

// A voice of a few tones, a little noise and a pause.
static Samples speech(std::size_t length)
{
    std::mt19937 random(3);
    Samples samples(length);
    for (std::size_t i = 0; i < length; ++i)
    {
        const double time = double(i) / 22050, loud = i % 6000 < 5000 ? 1 : 0.01;
        samples[i] = std::int16_t(
            loud * (9000 * std::sin(time * 800) + 3000 * std::sin(time * 5000) + double(random() % 200)));
    }
    return samples;
}

class Codecs : public Sound
{
protected:
    static constexpr SndCodec kAll[] = {SndCodec::pcm16, SndCodec::pcm8, SndCodec::adpcm, SndCodec::lpc,
                                        SndCodec::lpcSmall};

    static std::unique_ptr<SndSource> open(SndCodec codec, const Bytes& data, const Samples& samples,
                                           int loopStart = -1, const Bytes& loop = {})
    {
        return SND_createSource({.codec = codec,
                                 .revision = SND_revisionOf(codec),
                                 .data = data,
                                 .loopData = loop,
                                 .sampleCount = int(samples.size()),
                                 .loopStart = loopStart,
                                 .loopEnd = loopStart < 0 ? -1 : int(samples.size()) - 1});
    }
    static double signalToNoise(std::span<const float> out, std::span<const std::int16_t> samples)
    {
        // The tiny start value keeps an exact copy from dividing by 0.
        double signal = 0, noise = 1e-9;
        for (std::size_t i = 0; i < samples.size(); ++i)
        {
            signal += double(samples[i]) * samples[i];
            noise += std::pow(double(out[i]) - samples[i], 2);
        }
        return 10 * std::log10(signal / noise);
    }
};

TEST_F(Codecs, give_back_what_was_packed)
{
    const Samples samples = speech(10'000);
    // In the order of kAll, the most bytes and the least decibels. For adpcm, 10000 samples need
    // 358 blocks of 28, at 15 bytes each 5370. A single pcm16 sample off by 1 would give about
    // 116, so 150 asks for an exact copy.
    const std::pair<std::size_t, double> expected[] = {
        {20'000, 150}, {10'000, 30}, {5370, 35}, {3990, 25}, {2000, 15}};
    for (std::size_t i = 0; i < std::size(kAll); ++i)
    {
        const Bytes packed = SND_encode(kAll[i], samples);
        EXPECT_LE(packed.size(), expected[i].first) << i;
        const auto source = open(kAll[i], packed, samples);
        // Room for 40 blocks of 256. The last holds 16 samples and then silence but still returns
        // 1; only the call after it tells the end.
        std::vector<float> out(10'240);
        for (std::size_t at = 0; at < out.size(); at += 256)
            EXPECT_EQ(source->process(256, nullptr, &out[at]), 1);
        EXPECT_GT(signalToNoise(out, samples), expected[i].second) << i;
        EXPECT_TRUE(std::all_of(out.begin() + 10'000, out.end(), [](float x) { return x == 0; }));
        EXPECT_EQ(source->position(), 10'000);
        EXPECT_EQ(source->process(256, nullptr, out.data()), -1);
    }
}

// From the last sample back to the first of the loop, which lies within a block.
TEST_F(Codecs, play_loops_without_a_seam)
{
    constexpr std::size_t kStart = 1030, kLength = 2401;
    const Samples samples = speech(kStart + kLength);
    const std::span<const std::int16_t> all = samples, loop = all.subspan(kStart);
    Samples expected = samples;
    for (int turn = 0; turn < 3; ++turn)
        expected.insert(expected.end(), loop.begin(), loop.end());
    for (const SndCodec codec : kAll)
    {
        // Codecs of a revision above 1 get the part before the loop and the loop itself packed
        // apart; for the others the data holds all samples.
        const bool own = SND_revisionOf(codec) > 1;
        const Bytes data = SND_encode(codec, own ? all.first(kStart) : all),
                    loopData = SND_encode(codec, loop);
        const auto source = open(codec, data, samples, kStart, loopData);
        std::vector<float> out(expected.size());
        for (std::size_t at = 0; at < out.size(); at += 100)
            source->process(int(std::min<std::size_t>(100, out.size() - at)), nullptr, &out[at]);
        EXPECT_GT(signalToNoise(out, expected), 14) << int(codec);
        // The output stops exactly at the end of a loop, and the position is then already back at
        // its start.
        EXPECT_EQ(source->position(), int(kStart));
    }
}

// Whatever is in the data, the sound ends and nothing outside is read.
TEST_F(Codecs, survive_damage)
{
    PRINT_enablechannel(PrintChannel::general, false);
    const Samples samples = speech(3000);
    std::mt19937 random(7);
    for (const SndCodec codec : {SndCodec::adpcm, SndCodec::lpc, SndCodec::lpcSmall})
    {
        const Bytes whole = SND_encode(codec, samples);
        for (int round = 0; round < 300; ++round)
        {
            Bytes packed = whole;
            for (int flips = 0; flips < 5; ++flips)
                packed[random() % packed.size()] = std::byte(random() % 4 ? random() : 0xEE);
            packed.resize(1 + random() % packed.size());
            const Bytes cut(packed); // ends where its memory ends
            const auto source = open(codec, cut, samples, round % 2 ? 500 : -1, cut);
            std::vector<float> out(256);
            // 3000 samples fill 12 blocks of 256. Odd rounds loop and need not end, so they are
            // left after 50.
            int blocks = 0;
            while (source->process(256, nullptr, out.data()) > 0 && ++blocks < 50)
                ;
            EXPECT_TRUE(round % 2 || blocks <= 12);
        }
    }
    PRINT_enablechannel(PrintChannel::general, true);
}
