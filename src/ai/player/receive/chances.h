// How near somebody is to a goal of his own making.
#pragma once

#include "match/core/player.h"

// He has the ball or may get it, in the other half, and is nearer to their goal than their defence.
bool AI_isInScoringRange(const MatchPlayer& player);

struct ShotLine
{
    bool possible = false; // the goal is near enough for a shot
    int blockers = 0;      // opponents between the point and the goal
};
// Describes a shot by this player from the point.
ShotLine AI_shotLineBlockers(const MatchPlayer& player, Vector3 point);
// Returns the team mate to whom the team's ball holder could best pass now, if any.
PlayerRef CPUAI_bestPassTarget(int team);
