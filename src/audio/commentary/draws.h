// The commentary's random numbers. They are seeded with the match, so that linked machines get the same
// tracker and points. They are separate from the match's own numbers, so that the match doesn't depend on
// them.
#pragma once

#include <cstdint>

std::uint32_t COMMENTARY_random();
inline int COMMENTARY_randomBelow(int count)
{
    return int(COMMENTARY_random() % std::uint32_t(count));
}
inline bool COMMENTARY_happens(int percent)
{
    return COMMENTARY_randomBelow(100) < percent;
}
// For decisions that depend on the progress of the speech, which can differ between linked machines.
bool COMMENTARY_nameHappens(int percent);

void COMMENTARY_seed(std::uint32_t seed);
