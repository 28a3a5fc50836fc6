// Where around a team-mate a ground pass should go, and how long it should take. Times are in frames, speeds
// in units a frame and directions in turns.
#pragma once

#include "match/core/player.h"

struct PassTarget
{
    PlayerRef receiver;
    Vector3 point;
    float frames = 0;
};

// Improves a planned pass: takes the team-mate near `direction` who is nearest to the planned point, and a
// point near him within `angleLimit` of it that no opponent can reach. At a low difficulty the computer
// sometimes looks for an unsafe point instead, and the receiver may then be an opponent. `speed` is the
// pass's; the points are tested as if it were faster by `tolerance`.
PassTarget ASSIST_evaluatePassTarget(const MatchPlayer& passer, PassTarget planned, float angleLimit,
                                     float direction, float tolerance, float speed);

// Returns the flight time of a goalkeeper's kick to the target, with its speed limited to what suits the
// distance.
int ASSIST_clampKickSpeedByDistance(const MatchPlayer& keeper, float speed, Vector3 target);
