/*
 * Plays sounds on voices of the sound device instead of the mixer and measures what is heard: when
 * it begins, how long it lasts and how loud each side is. A steady sample makes these easy to read
 * from the rendered frames. The fixture allows two device voices, and a sound ends or is stopped
 * before the next part of the test begins.
 */
#include "snd/core/result.h"
#include "snd/device/device_voice.h"
#include "snd/mix/engine.h"
#include "snd/sound.h"
#include "snd/stream/queue.h"
#include "snd/voice/output.h"
#include "snd/voice/sound.h"
#include "snd/voice/start.h"
#include "snd/voice/voice.h"

class DeviceVoices : public Sound
{
protected:
    DeviceVoices()
        : Sound(
              [](SndOutputConfig& config)
              {
                  config.deviceVoices = 2;
                  config.outputKinds = {0x91, 0x92};
              })
    {
    }
    int start(int outputs, const SndPlayParams& parameters)
    {
        m_sample.header.outputs = std::uint16_t(outputs);
        // The upload follows the change of outputs, so that the device side gets the same header
        // that is then started.
        SND_hwUploadBank({&m_sample.header, 1});
        return SND_startSample(m_sample.header, parameters, 0, 0);
    }

private:
    SteadySample m_sample{4800, 10'000};
};

TEST_F(DeviceVoices, play_a_sound_to_its_end)
{
    constexpr int kPreloaded = 0x11, kStreamed = 0x12, kRight = 16384;
    struct Case
    {
        int outputs;
        SndPlayParams parameters;
        int begin, length, left, right; // in frames; levels
    };
    // A sound in the middle has 7071 on each side, which is 10000 divided by the root of 2; one
    // fully aside has 10000 on one side and 0 on the other. 4800 samples in 2304 frames are 100000
    // per second at 48000 frames.
    const Case cases[] = {
        {kPreloaded, {}, 0, 4800, 7071, 7071},
        {kStreamed, {}, 4800, 4800, 7071, 7071},
        {kPreloaded, {.azimuth = kRight}, 0, 4800, 0, 10'000},
        {kStreamed, {.azimuth = -kRight}, 4800, 4800, 10'000, 0},
        {kPreloaded, {.pitch = 2 * kSndUnity}, 0, 2400, 7071, 7071},
        {kPreloaded, {.pitch = 8 * kSndUnity}, 0, 2304, 7071, 7071},   // the device's highest rate
        {kStreamed, {.pitch = 8 * kSndUnity}, 4800, 2400, 7071, 7071}, // not more than twice the pitch
        {kStreamed, {.pitch = kSndUnity / 2}, 4800, 9600, 7071, 7071},
        {kStreamed, {.volume = 64}, 4800, 4800, 3540, 3540},
        {kStreamed, {.lowPass = 100}, 4960, 4640, 7000, 7000}, // rises slowly
    };
    for (const Case& wanted : cases)
    {
        SCOPED_TRACE(&wanted - cases);
        const int handle = start(wanted.outputs, wanted.parameters);
        EXPECT_TRUE(SND_voice(handle & 0xFF).onDevice);
        const std::vector<int> left = render(24000);
        std::vector<int> right;
        for (std::size_t i = 1; i < heard.size(); i += 2)
            right.push_back(heard[i]);
        const std::vector<int>& louder = wanted.left > wanted.right ? left : right;
        // Half the wanted level parts sound from silence, so a slow rise counts only from its
        // middle on.
        const auto isHeard = [&](int sample) { return sample > std::max(wanted.left, wanted.right) / 2; };
        const auto begin = std::ranges::find_if(louder, isHeard);
        EXPECT_NEAR(double(begin - louder.begin()), wanted.begin, 64);
        EXPECT_NEAR(double(std::ranges::count_if(louder, isHeard)), wanted.length, 64);
        // Three quarters of the way in, a level that rises slowly has settled.
        const auto middle = std::size_t(wanted.begin + wanted.length * 3 / 4);
        EXPECT_NEAR(left[middle], wanted.left, 80);
        EXPECT_NEAR(right[middle], wanted.right, 80);
        EXPECT_EQ(SND_isHandleStale(handle), 1);
    }

    // The mixer is not among the kinds, and both voices are taken by sounds of higher priority.
    EXPECT_EQ(start(0x04, {}), SND_ERR_NOFREE);
    const int handle = start(kStreamed, {.pitch = 2 * kSndUnity});
    EXPECT_EQ(SND_addVoiceStage(handle, [](int) { return nullptr; }), SND_ERR_WRONGKIND);

    // What was written ahead at a high pitch is enough for long at a low one.
    render(960);
    const int written = SND_hwPosition(handle & 0xFF);
    SND_setVoicePitchFactor(handle, kSndUnity / 2);
    render(960);
    EXPECT_EQ(SND_hwPosition(handle & 0xFF), written);
    SND_stopVoice(handle);

    // A stream that runs dry goes on when it has more.
    const std::vector<std::int16_t> samples(480, 10'000);
    int played = 0;
    SndStreamQueue queue(4, 1, {[](std::byte*) {}, [&](int count) { played += count; }});
    const int stream = SND_startStreamVoice(queue, {SndCodec::pcm16, 1, 48000}, {}, {});
    // Each turn queues 480 samples but renders 9600 frames, so the queue is dry long before the
    // second piece comes. The limit of 3500 is about half of 7071.
    for (int i = 0; i < 2; ++i)
    {
        queue.queue({.samples = int(samples.size()), .data = {std::as_bytes(std::span(samples))}});
        const std::vector<int> sound = render(9600);
        EXPECT_NEAR(double(std::ranges::count_if(sound, [](int sample) { return sample > 3500; })), 480, 4);
    }
    EXPECT_EQ(played, 960);
    // The voice was started on queue, a local, and has to stop before that goes.
    SND_stopVoice(stream);
}
