// How safe a pass is, for the pass assistance, the computer's through balls and its restarts.
#pragma once

#include "geom2d/measure.h"
#include "match/core/player.h"
#include "match/core/team.h"

// Rates a pass from 0 (an opponent is at the target first) to 1 (nobody comes near the target or the lane).
// The ball takes `arrivalFrames`; a lane that is clear by `angleNorm` turns counts as fully open.
float ASSIST_rateReceiver(Vector3 target, Vector3 origin, float arrivalFrames, const MatchPlayer& receiver,
                          float angleNorm);

// Gives the same rating for many passes from one point, for which it measures the opponents only once.
class PassRater
{
public:
    PassRater(Vector3 origin, const MatchTeam& opponents, float angleNorm);
    float rate(PlaneHeading pass, float arrivalFrames) const;

private:
    Vector3 m_origin;
    const MatchTeam& m_opponents;
    float m_angleNorm;
    std::array<PlaneHeading, MatchTeam::kPlayers> m_ways; // from the origin, by MatchPlayer::slot
};
