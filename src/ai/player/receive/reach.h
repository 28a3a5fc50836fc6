// What lies within a player's reach: how soon he is somewhere, where he heads off an opponent, whom he can
// tackle, how wide his goal stands open. And cones, to ask who stands in the way of a kick.
#pragma once

#include "ai/team/space/voronoi.h"
#include "match/core/player.h"

float AI_timeToReach(PlayerRef player, Vector3 point); // in frames; 0 for nobody
// Between the opponent and the pursuer's own goal, where both arrive at about the same time.
Vector3 AI_pursuitPoint(const MatchPlayer& pursuer, const MatchPlayer& pursued);

// His own goal as the ball sees it, a fifth wider than it is. In turns.
struct GoalMouth
{
    float direction, halfOpening;
};
GoalMouth AI_goalMouthAngles(const MatchPlayer& player);

// How far ahead a zone target lies.
enum class ZoneReach : std::uint8_t
{
    longest,
    longer,
    far,
    near
};

// A point ahead of him, never back from the goal that he attacks.
Vector3 TACTICS_zoneTarget(const MatchPlayer& player, ZoneReach kind);

// These shapes are region 0 of a diagram of their own (ai/team/space/regions.h).
// Triangles whose base reaches 8 * width, or 8 * length / width, to either side of its centre. Without width
// or length they hold nothing.
VoronoiDiagram AISPACE_buildCone(Vector3 apex, Vector3 baseCentre, float width);
VoronoiDiagram AISPACE_buildConeByDistance(Vector3 apex, Vector3 baseCentre, float width);
// A fan in front of him.
VoronoiDiagram AISPACE_buildTackleReach(Vector3 position, float heading);
bool AISPACE_inTackleReach(const MatchPlayer& tackler, const MatchPlayer& target);
