// The caller's parameters for playing a sound. They are combined with those in the sound's header.
#pragma once

#include <cstdint>

// A whole turn is 65536; 0 is ahead, 16384 to the right.
using SndAngle = std::int16_t;
inline constexpr int kSndUnity = 4096; // the factor 1 for pitches and tempos

struct SndPlayParams
{
    std::uint8_t volume = 127;
    std::uint8_t bend = 64; // pitch bend: 64 is none, 0 and 127 are the ends of the sound's bend range
    std::uint8_t note = 60, velocity = 127;
    std::uint8_t playLevel = 127; // a second volume, for mixing groups of sounds
    std::uint8_t effectSend = 127;
    SndAngle azimuth = 0, elevation = 0;
    std::uint16_t pitch = kSndUnity;
    // 8192 doubles the duration at the same pitch, if the sample has time marks.
    std::uint16_t tempo = kSndUnity;
    std::uint16_t lowPass = 65535, highPass = 0; // Hz
};

inline void SND_initPlayParams(SndPlayParams& parameters)
{
    parameters = {};
}
