/*
 * Starts sounds and streams on a mixer with four voices and checks which voices are taken, how
 * loud they are and where they are heard. The samples are a constant 10,000, so whatever moves in
 * the output comes from envelopes, fades, directions or filters. Handles stand for voices and go
 * stale once a voice has ended or was taken. One tick is 480 samples, and changes are made between
 * calls of `render`, which moves the sound on.
 */
#include "snd/core/result.h"
#include "snd/mix/engine.h"
#include "snd/sound.h"
#include "snd/stream/queue.h"
#include "snd/voice/output.h"
#include "snd/voice/sound.h"
#include "snd/voice/start.h"
#include "snd/voice/voice.h"

static void withFourVoices(SndOutputConfig& config)
{
    config.voices = 4;
}

class Voices : public Sound
{
protected:
    explicit Voices(void (*change)(SndOutputConfig&) = withFourVoices) : Sound(change)
    {
        m_header.codec = SndCodec::pcm16;
        m_header.rate = 48000;
        m_header.envelope = kSteady;
        // The header only points to the samples, which live as long as the fixture. The loop runs
        // over all 480, the last one included, so the sound does not end by itself.
        m_header.data.fill(std::as_bytes(std::span(m_samples)));
        m_header.sampleCount = int(m_samples.size());
        m_header.loopStart = 0;
        m_header.loopEnd = m_header.sampleCount - 1;
    }
    // A steady level of 10,000 until it is stopped.
    int start(int priority, int channels = 1, std::span<const SndEnvelopePoint> envelope = kSteady)
    {
        SndSampleHeader header = m_header;
        header.priority = std::uint8_t(priority);
        header.channels = std::uint8_t(channels);
        header.envelope = envelope;
        // Envelopes of several points rise from 0, while the steady one is at its full level from
        // the beginning.
        header.envelopeStart = envelope.size() > 1 ? 0 : 127;
        return SND_startSample(header, {}, 0, 0);
    }
    static constexpr SndEnvelopePoint kSteady[] = {{-1, 127}};

private:
    const std::vector<std::int16_t> m_samples = std::vector<std::int16_t>(480, 10'000);
    SndSampleHeader m_header;
};

class VoicesOfEqualRank : public Voices
{
protected:
    VoicesOfEqualRank()
        : Voices(
              [](SndOutputConfig& config)
              {
                  config.voices = 4;
                  config.stealEqual = false;
              })
    {
    }
};

TEST_F(Voices, are_taken_from_the_least_important)
{
    const int oldest = start(50);
    render(480);
    const int low = start(20), never = start(101), last = start(50);
    const int stereo = start(50, 2); // takes the low one, then the oldest of the others
    EXPECT_GE(stereo, 0);
    EXPECT_EQ(SND_isHandleStale(low), 1);
    EXPECT_EQ(SND_isHandleStale(oldest), 1);
    EXPECT_EQ(SND_isHandleStale(last), 0);
    EXPECT_EQ(start(19), SND_ERR_NOFREE);
    EXPECT_EQ(SND_isHandleStale(last), 0); // a vain try changes nothing
    // All four voices would be needed, but the one with priority 101 is not given up even for 127.
    // Three can be had, from the stereo sound and `last`.
    EXPECT_EQ(start(127, 4), SND_ERR_NOFREE);
    EXPECT_EQ(SND_isHandleStale(stereo), 0);
    EXPECT_GE(start(127, 3), 0);
    EXPECT_EQ(SND_isHandleStale(never), 0);
}

TEST_F(VoicesOfEqualRank, need_a_higher_one_to_be_taken)
{
    for (int i = 0; i < 4; ++i)
        EXPECT_GE(start(50), 0);
    EXPECT_EQ(start(50), SND_ERR_NOFREE);
    EXPECT_GE(start(51), 0);
}

TEST_F(Voices, follow_envelopes_and_fades)
{
    // Up in 5 ticks, down to half in 10, held for 5, then the end.
    static constexpr SndEnvelopePoint kPoints[] = {{5, 127}, {10, 64}, {5, 64}};
    const int handle = start(50, 1, kPoints);
    const std::vector<int> samples = render(480 * 25);
    const auto at = [&](int ticks) { return samples[ticks * 480 + 100]; };
    // A sound straight ahead reaches both sides at 0.7071 of its level, so that their power adds
    // up to the whole.
    const int full = int(10'000 * 0.7071f);
    EXPECT_NEAR(at(14), full * 64 / 127, 80);
    EXPECT_NEAR(at(17), full * 64 / 127, 80);
    EXPECT_GT(at(5), at(9));
    // The points last 5 + 10 + 5 = 20 ticks; after that the voice is free and its handle stale.
    EXPECT_EQ(at(21), 0);
    EXPECT_EQ(SND_isHandleStale(handle), 1);

    const int fading = start(50);
    render(480);
    SND_fadeVoiceVolume(fading, 0, 64); // the same as a fade over one tick
    EXPECT_NEAR(render(960)[900], full * 64 / 127, 40);
    EXPECT_EQ(SND_getVoiceVolume(fading), 64);
    SND_fadeVoiceVolume(fading, 100, 0);
    render(480 * 50);
    // Fades of voices count in ticks: after 50 of the 100 the volume is halfway from 64 to 0.
    EXPECT_EQ(SND_getVoiceVolume(fading), 32);
    render(480 * 60);
    EXPECT_EQ(SND_isHandleStale(fading), 0); // silent, and can come back
}

// No step between two samples is larger than a 16th of the level, whatever happens to the sound.
TEST_F(Voices, never_click)
{
    const auto largestStep = [&](int frames)
    {
        // Static, so that the step from the end of one stretch to the start of the next is
        // measured too.
        static int last = 0;
        int most = 0;
        for (const int sample : render(frames))
            most = std::max(most, std::abs(sample - std::exchange(last, sample)));
        return most;
    };
    // About 443. Going from volume 127 to 20 at once would be a step of nearly 6000.
    const int level = int(10'000 * 0.7071f), gentle = level / 16 + 2;
    int handle = start(50);
    EXPECT_LE(largestStep(480), level + 1); // the sample itself begins with a step
    SND_setVoiceVolume(handle, 20);
    EXPECT_LE(largestStep(480), gentle);
    SND_setVoiceVolume(handle, 127);
    SND_setDirection(handle, 16384, 0);
    EXPECT_LE(largestStep(480), gentle);
    SND_setDirection(handle, 0, 0);
    EXPECT_LE(largestStep(480), gentle);
    SND_stopVoice(handle);
    EXPECT_LE(largestStep(480), gentle);
    EXPECT_EQ(loudest(render(480)), 0);

    // A stream runs dry right behind a block that was mixed, and goes on later.
    const std::vector<std::int16_t> samples(480 + 3, 10'000); // the resampler looks 3 ahead
    SndStreamQueue queue(4, 1, {[](std::byte*) {}, [](int) {}});
    const auto supply = [&]
    { queue.queue({.samples = int(samples.size()), .data = {std::as_bytes(std::span(samples))}}); };
    supply();
    handle = SND_startStreamVoice(queue, {SndCodec::pcm16, 1, 48000}, {}, {});
    EXPECT_LE(largestStep(480), level + 1);
    // The 483 samples were just enough for the first stretch with its look-ahead, so the voice
    // finds nothing here and has to glide down from the full level to silence.
    EXPECT_LE(largestStep(480), gentle);
    EXPECT_EQ(loudest(render(480)), 0);
    supply();
    EXPECT_LE(largestStep(480), gentle);
    SND_stopVoice(handle);
}

// At half the speed, through a chunk that lasts for many segments and ends within one.
TEST_F(Voices, stretch_a_stream_to_its_end)
{
    constexpr int kLength = 5050;
    const std::vector<std::int16_t> samples(kLength, 10'000);
    int played = 0, released = 0;
    SndStreamQueue queue(4, 1, {[&](std::byte*) { ++released; }, [&](int count) { played += count; }});
    SndVoiceSetup setup;
    // The length is split into 19 * 256 + 186 = 5050. With segments of 200 that makes 25 whole
    // ones and 50 samples left over.
    setup.timeMarks[0] = bytes({0, 100, 0, 0, kLength >> 8, kLength & 255});
    // One more segment of 200 samples for each byte.
    setup.timeMarks[0].resize(6 + kLength / 200, std::byte(100));
    queue.queue({.samples = kLength, .data = {std::as_bytes(std::span(samples))}});
    const int handle = SND_startStreamVoice(queue, {SndCodec::pcm16, 1, 48000}, setup, {.tempo = 8192});
    const std::vector<int> sound = render(480 * 30);
    // 8192 is twice the normal 4096, so about 10,100 samples are expected, well within the 14,400
    // rendered. Only those near the full 7071 count, which leaves out the glides at the ends.
    EXPECT_NEAR(double(std::ranges::count_if(sound, [](int sample) { return sample > 7000; })), 2 * kLength,
                300);
    // Counted in samples of the stream, not in the stretched ones that are heard.
    EXPECT_EQ(played, kLength);
    EXPECT_EQ(released, 1);
    SND_stopVoice(handle);
}

TEST_F(Voices, sound_from_their_direction)
{
    const int handle = start(50);
    // A whole turn is 65536, and 16384 is straight to the right. At 8192 the sides get the sine
    // and cosine of 22.5 degrees, 0.3827 and 0.9239, whose squares add up to 1.
    for (const auto& [azimuth, left, right] : {std::tuple(0, 7071, 7071),
                                               {16384, 0, 10'000},
                                               {-16384, 10'000, 0},
                                               {-32768, 7071, 7071},
                                               {8192, 3827, 9239}})
    {
        SND_setDirection(handle, SndAngle(azimuth), 0);
        EXPECT_NEAR(render(480)[400], left, 5) << azimuth;
        EXPECT_NEAR(render(480, 1)[400], right, 5) << azimuth;
    }
}

TEST_F(Voices, are_sent_to_the_effects)
{
    // What arrives comes back on the second channel, the right one being the first.
    class Echo : public SndEffects
    {
        void process(std::span<const float> sends, std::span<float* const> channels) override
        {
            // Replaces what the channel held, so the checks below hear only what was sent.
            std::ranges::copy(sends, channels[1]);
        }
    } echo;
    SND_mixSetEffects(&echo);
    SND_setEffectLevel(127);
    const int handle = start(50);
    SND_voice(handle & 0xFF).send = 64;
    SND_setParamByte(handle, 127);
    EXPECT_NEAR(render(480)[400], 10'000 * 127 * 127 / 32767, 10);
    SND_setParamByte(handle, 0);
    EXPECT_EQ(render(480)[400], 0);
    // `echo` is a local object, so the mixer has to let go of it before the test ends.
    SND_mixSetEffects(nullptr);
    SND_setOutputLowPass(0.01f);
    // At 0.01 the output follows so slowly that sample 10 is still below 1000; at 1 it passes
    // unchanged.
    EXPECT_LT(render(480)[10], 1000);
    SND_setOutputLowPass(1);
    EXPECT_NEAR(render(480)[10], 7071, 2);
    SND_setEffectLevel(0);
}

TEST(Pitches, follow_cents)
{
    // 4096 stands for the unchanged pitch, and 1200 cents double it. A fifth is exactly 3 / 2,
    // giving 6144, where equal steps would give 6137; a fourth down is 3 / 4. Very low pitches end
    // at 0.
    for (const auto& [cents, ratio] : {std::pair(0, 4096),
                                       {1200, 8192},
                                       {2400, 16384},
                                       {-1200, 2048},
                                       {-1, 4088},
                                       {700, 6144},
                                       {-500, 3072},
                                       {-100'000, 0}})
        EXPECT_EQ(SND_centsToRatio(cents), ratio) << cents;
}
