// How the computer chooses the kick of a short free kick or a goal kick.
#pragma once

#include "ai/player/receive/kick_starters.h"

struct ShortKick
{
    KickKind kind = KickKind::lofted;
    float aim = 0;      // a heading, in turns
    float power = 0.5f; // 0 to 1, over the kind's range
};

// The distances, in pitch units, that the powers from 0 to 1 cover.
struct KickRange
{
    float shortest, span;

    float distanceAt(float power) const { return shortest + span * power; }
    float powerFor(float distance) const { return (distance - shortest) / span; }
};
inline constexpr KickRange kGroundPassRange = {144, 1920};
inline constexpr KickRange kLoftedRange = {640, 1920};
inline constexpr KickRange kGoalKickRange = {960, 2560};

constexpr int SETPIECE_groundPassFrames(float power)
{
    return int(power * 30 + 60);
}

// Returns a safe short pass or else a long ball, to a team-mate within 30 degrees of the aim.
ShortKick SETPIECE_chooseShortKick(const MatchPlayer& taker, float aim);
