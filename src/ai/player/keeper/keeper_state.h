// What a team's goalkeeper remembers from one frame to the next. The controls and the restart tasks write to
// it too.
#pragma once

#include "match/core/refs.h"

// Where a penalty is aimed, or where the keeper dives. Left and right are the taker's.
enum class PenaltyDirection : std::uint8_t
{
    highLeft,
    lowLeft,
    middle,
    highRight,
    lowRight
};
inline constexpr int kPenaltyDirections = 5;

struct KeeperState
{
    bool ballInHands = false;
    bool ballReleaseFlag = false; // an opponent is charging a kick; cleared when the ball changes hands
    PenaltyDirection penaltyDiveChoice = PenaltyDirection::middle;
    ControllerRef humanPositionRequest; // the controller that calls the keeper out in this frame

    void addTo(StateHash& hash) const
    {
        hash.add(ballInHands, ballReleaseFlag, penaltyDiveChoice, humanPositionRequest);
    }
};
