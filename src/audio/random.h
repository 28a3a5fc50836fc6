// Random numbers for the audio. They are separate from the match's own numbers, so that a match is the same
// with and without sound.
#pragma once

#include <cstdint>

void AUDIO_seedRandom(std::uint32_t seed);
std::uint32_t AUDIO_random();
inline int AUDIO_randomBelow(int count)
{
    return int(AUDIO_random() % std::uint32_t(count));
}
inline bool AUDIO_happens(int percent)
{
    return AUDIO_randomBelow(100) < percent;
}
