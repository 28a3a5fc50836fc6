// The sound library playing into memory, a stretch of time at each call; and data written out.
#pragma once

#include "platform/loudspeaker.h"
#include "snd/codec/header.h"
#include "snd/core/library.h"
#include "snd/core/locks.h"
#include "snd/mix/output.h"
#include "system/memory.h"

#include <gtest/gtest.h>

// A sound of one channel at 48000 Hz whose samples all have the same value.
class SteadySample
{
public:
    // header is declared before m_samples, so it is filled in the body, when the samples it refers
    // to exist.
    SteadySample(std::size_t count, std::int16_t value) : m_samples(count, value)
    {
        header.codec = SndCodec::pcm16;
        header.rate = 48000;
        header.envelope = kSteady;
        header.data.fill(std::as_bytes(std::span(m_samples)));
        header.sampleCount = int(count);
        header.send = 64;
    }
    // The header refers to the samples of its own object, so a copied header would still look into
    // the original.
    SteadySample(const SteadySample&) = delete;
    SteadySample& operator=(const SteadySample&) = delete;

    SndSampleHeader header;

private:
    static constexpr SndEnvelopePoint kSteady[] = {{-1, 127}};
    const std::vector<std::int16_t> m_samples;
};

// Takes ints so that letters and values such as 0xFC can be listed without casts; only the low 8
// bits of each are kept.
inline std::vector<std::byte> bytes(std::initializer_list<int> values)
{
    std::vector<std::byte> data;
    for (const int value : values)
        data.push_back(std::byte(value));
    return data;
}

class Sound : public testing::Test
{
protected:
    std::vector<std::int16_t> heard;

    // change gets the config last, so a test can override what is set here. All of it has to be in
    // place before SND_startup.
    explicit Sound(void (*change)(SndOutputConfig&) = nullptr)
    {
        SndOutputConfig config = SND_initOutputConfig();
        config.rate = 48000;
        config.resampleQuality = 100;
        config.openLoudspeaker = [this](int, int) { return std::make_unique<Memory>(heard); };
        if (change)
            change(config);
        SND_setOutputConfig(config);
        SND_startup({static_cast<std::byte*>(m_memory), kMemory});
    }
    ~Sound() override
    {
        // Shutdown comes first, since the library works in m_memory and its loudspeaker writes to
        // heard.
        SND_shutdown();
        MEM_free(m_memory);
    }

    // A channel of the next frames: 0 is the left one.
    std::vector<int> render(int frames, std::size_t channel = 0)
    {
        heard.clear();
        SND_renderOutput(frames);
        std::vector<int> samples;
        // heard holds left and right in turn, so channel 1 takes the places 1, 3, 5 and so on.
        for (std::size_t i = channel; i < heard.size(); i += 2)
            samples.push_back(heard[i]);
        return samples;
    }
    // The samples are ints by now, so the absolute value of -32768 fits. Without samples the
    // result is 0.
    static int loudest(const std::vector<int>& samples)
    {
        int most = 0;
        for (const int sample : samples)
            most = std::max(most, std::abs(sample));
        return most;
    }

private:
    // Puts the samples into the fixture's heard. It reports no clock, and the tests ask for their
    // frames with SND_renderOutput instead.
    class Memory : public Loudspeaker
    {
    public:
        explicit Memory(std::vector<std::int16_t>& samples) : m_samples(samples) {}
        std::uint64_t position() override { return 0; }
        void write(std::span<const std::int16_t> samples) override
        {
            m_samples.insert(m_samples.end(), samples.begin(), samples.end());
        }
        bool hasClock() const override { return false; }

    private:
        std::vector<std::int16_t>& m_samples;
    };
    static constexpr std::size_t kMemory = 1 << 19;
    void* const m_memory = MEM_alloc("test sound", kMemory); // modules refer to it
};
