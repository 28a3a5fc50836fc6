// The one way in which a player is made to kick the ball.
#pragma once

#include "match/core/player.h"

// The values are those that GameEvent::kickMade reports.
enum class KickKind : std::uint8_t
{
    lofted = 1,
    groundPass = 2,
    shot = 4
};

// Plays the ball at once, so that it is at the target after that many frames. For the takers of restarts, who
// bring foot or hand to the ball themselves. The receiver may be none.
void AI_startFirstTouch(MatchPlayer& player, Vector3 target, int frames, PlayerRef receiver, KickKind kind);
