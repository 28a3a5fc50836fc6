// Random numbers for what is heard. The match's own numbers must stay untouched, so that it goes the same way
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
