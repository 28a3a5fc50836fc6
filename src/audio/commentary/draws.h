// Random numbers of the commentary. They are seeded with the match, so that linked machines keep the same
// tracker and points, and are apart from the match's own, so that it goes the same way without them.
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
// For decisions that depend on how the speech is getting on, which differs between machines.
bool COMMENTARY_nameHappens(int percent);

void COMMENTARY_seed(std::uint32_t seed);
