// Where in the goal the computer shoots, how hard, and when it misses. Both functions draw random numbers.
#pragma once

#include "match/core/player.h"

#include <optional>

struct ShotAim
{
    float x = 0;     // on the goal line
    float power = 0; // above 1 the shot is over-hit
};

// Aims just inside the post that is farther from the goalkeeper, or at the middle of an empty goal.
ShotAim CPUAI_aimShot(const MatchPlayer& shooter, bool firstTime);
// Returns a shot that goes wide or is over-hit, or nothing if the shot is well struck. Misses are more
// frequent at a low difficulty, for the weaker team, for the team that leads, and early in a level match.
std::optional<ShotAim> CPUAI_badShotAim(const MatchPlayer& shooter, bool firstTime);
