// How open the way to a team-mate is, for a human's pass and for the computer's. Angles are in turns.
#pragma once

#include "ai/team/decide/state.h"
#include "match/core/player.h"

// The free angles on both sides of a direction, each up to a sixth of a turn.
struct FreeLane
{
    static constexpr float kWidest = 1.0f / 6;

    float negative = -kWidest, positive = kWidest;

    // Takes account of an opponent who stands at this angle from the direction.
    void narrow(float offset)
    {
        if (offset < 0)
            negative = std::max(negative, offset);
        else
            positive = std::min(positive, offset);
    }
    float clearance() const { return std::min(-negative, positive); }
};

// A possible receiver of a ground pass.
struct PassLaneRecord
{
    PlayerRef receiver;
    float markerDistance = 0; // from him to the opponent in whose region he stands
    float laneClearance = 0;  // between the line to him and the nearest opponent beside it
    Vector3 target;           // near him, moved towards the middle of the free lane
    float targetDistance = 0; // from the passer
    float receiverTime = 0;   // the frames that he needs to get to the target
};
PassLaneRecord ASSIST_scoreLanes(const MatchPlayer& passer, const MatchPlayer& receiver);

// Tells whether no opponent can step into a pass to the point, of this length, within that many frames.
bool ASSIST_isLaneOpen(const MatchPlayer& passer, Vector3 point, float length, float frames);
