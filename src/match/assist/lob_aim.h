// Turns a direction and a power from 0 to 1 into the target and the flight time of a high ball. A human's
// lobs and crosses and the computer's share these. Directions are in turns.
#pragma once

#include "match/core/player.h"

// The lengths and apex heights of a kind of high ball, from power 0 to power 1.
struct LobRange
{
    float shortest, longest;
    float lowest, highest;

    float length(float power) const { return std::lerp(shortest, longest, power); }
    float apex(float power) const { return std::lerp(lowest, highest, power); }
    // Returns the apex of a ball of this length; a shorter one than `shortest` doesn't fly lower.
    float apexOver(float length) const
    {
        return apex(std::max((length - shortest) / (longest - shortest), 0.0f));
    }
    LobRange flattened() const { return {shortest, longest, lowest / 2, highest / 2}; }
};
LobRange ASSIST_lobRange();
LobRange ASSIST_throughLobRange();

struct LobAim
{
    Vector3 target;
    int frames = 0;
};
// Returns the lob from the ball to the target that peaks at this height, or just above a ball that is higher.
LobAim ASSIST_lobWithApex(Vector3 target, float apex);

LobAim ASSIST_aimUserLob(const MatchPlayer& player, float direction, float power);
// The direction is turned towards the penalty spot, by CROSS_ANGLE_SCALE.
LobAim ASSIST_aimCross(const MatchPlayer& player, float direction, float power);
LobAim ASSIST_aimThroughLob(const MatchPlayer& player, float direction, float power);

// Returns the spin that a high ball gets from a kicker who does not face its target.
float ASSIST_curlTowards(const MatchPlayer& kicker, Vector3 target);
// Tells whether the kick goes from a wing into the penalty area.
bool ASSIST_isCutBackSituation(const MatchPlayer& kicker, Vector3 target);
