// How a sound is to be played, beside what its bank says.
#pragma once

#include <cstdint>

// A whole turn is 65536; 0 is ahead, 16384 to the right.
using SndAngle = std::int16_t;
inline constexpr int kSndUnity = 4096; // of pitches and tempos

struct SndPlayParams
{
    std::uint8_t volume = 127;
    std::uint8_t bend = 64; // 64 is none, the ends are the bank sound's bend range
    std::uint8_t note = 60, velocity = 127;
    std::uint8_t playLevel = 127; // a second volume, for whoever mixes groups of sounds
    std::uint8_t effectSend = 127;
    SndAngle azimuth = 0, elevation = 0;
    std::uint16_t pitch = kSndUnity;
    std::uint16_t tempo = kSndUnity; // 8192 lasts twice as long at the same pitch, if the sample can
    std::uint16_t lowPass = 65535, highPass = 0; // Hz
};

inline void SND_initPlayParams(SndPlayParams& parameters)
{
    parameters = {};
}
