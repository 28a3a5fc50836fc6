// Who can get to a loose ball, and who first. In every frame of a loose ball the match step asks, and sends
// the best placed player after it.
#pragma once

#include "match/core/refs.h"

#include <span>

// Frames from now until a player is at the ball.
struct BallReachEntry
{
    PlayerRef player;
    int bestFrame;  // if he sets off at once and runs fast
    int worstFrame; // if he must turn first and runs slowly; kNever if the path ends before

    static constexpr int kNever = 999;
};

// The players who may be at the ball before anybody is certain to be, the earliest first.
struct BallReachList
{
    std::array<BallReachEntry, 22> places;
    int count = 0;

    std::span<const BallReachEntry> entries() const { return std::span(places).first(count); }
};

// Walks the ball's path as far as it is predicted, for three seconds at most. Keepers are left out.
BallReachList AI_evaluateBallReach();

// Starts the reception of a ball that nobody has or is going for. Runs once a step.
void BESIM_updateFreeBall();
