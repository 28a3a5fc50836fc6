// Tells kicks apart as a spectator would, by where and how the ball flies.
#pragma once

#include "match/core/player.h"

namespace Lab
{

enum class KickKind
{
    header,
    cross,
    lobOverDefence,
    throughBall,
    groundPass,
    clearance,
    highBall
};

// Call it when the kick has just been made.
KickKind classifyKick(const MatchPlayer& kicker);

} // namespace Lab
