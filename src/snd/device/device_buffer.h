// Device buffers: each plays 16-bit samples of its own at any rate, from any direction, next to the mixer's
// voices. This is the device in software: the mixer calls SND_playDeviceBuffers for every block of output.
// Callers hold the mixer lock.
#pragma once

#include "snd/mix/pan.h"

#include <memory>

class SndDeviceBuffer
{
public:
    static constexpr int kLowestRate = 100, kHighestRate = 100'000; // Hz

    explicit SndDeviceBuffer(int length);                      // in samples, all silent
    explicit SndDeviceBuffer(const SndDeviceBuffer& original); // shares its samples, and is not playing
    SndDeviceBuffer& operator=(const SndDeviceBuffer&) = delete;

    int length() const { return int(m_samples->size()); }
    // The place of these samples. The second part begins at the buffer's start and is empty without a wrap.
    std::array<std::span<std::int16_t>, 2> lock(int first, int count);

    void setFrequency(int rate);                         // Hz, within the limits above
    void setVolume(int attenuation);                     // in hundredths of a decibel, 0 being full
    void setPosition(float x, float y, float z);         // right, up and ahead of the listener
    void setReverb(float level);                         // 0..1, what goes to the effects bus
    int cursor() const { return int(m_position >> 32); } // the sample that plays next

private:
    friend void SND_playDeviceBuffer(const std::shared_ptr<SndDeviceBuffer>& buffer, bool loops);
    friend void SND_stopDeviceBuffer(SndDeviceBuffer& buffer);
    friend bool SND_isDeviceBufferPlaying(const SndDeviceBuffer& buffer);
    friend void SND_playDeviceBuffers(int count, float* sends, std::span<float* const> channels);

    bool read(std::span<float> out);
    SndGains gains() const;

    enum class State
    {
        stopped,
        playing,
        stopping // fades out
    };
    std::shared_ptr<std::vector<std::int16_t>> m_samples;
    State m_state = State::stopped;
    bool m_loops = false;
    std::uint64_t m_position = 0, m_step = 0; // in 32.32 fixed point
    float m_volume = 1, m_reverb = 0;
    SndGains m_direction{};
    // What the last block ended with.
    SndGains m_gains{};
    float m_send = 0;
};

// A playing buffer is kept alive until it has ended or faded out.
void SND_playDeviceBuffer(const std::shared_ptr<SndDeviceBuffer>& buffer, bool loops);
void SND_stopDeviceBuffer(SndDeviceBuffer& buffer);
bool SND_isDeviceBufferPlaying(const SndDeviceBuffer& buffer);
void SND_removeDeviceBuffers(); // stops all at once

// Adds the next samples of all playing buffers to the output's channels and to the sends of the effects bus.
void SND_playDeviceBuffers(int count, float* sends, std::span<float* const> channels);
