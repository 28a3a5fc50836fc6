// Estimates of what a player can reach: the time to a point, where to cut off an opponent, whether an
// opponent is within tackling range, and how wide the goal looks from the ball. Also the cones that are used
// to find who stands in the way of a kick.
#pragma once

#include "ai/team/space/voronoi.h"
#include "match/core/player.h"

// Estimates the frames that the player needs to get to the point, including his reaction time. 0 for no
// player.
float AI_timeToReach(PlayerRef player, Vector3 point);
// Returns the point between the pursued player and the pursuer's own goal that both reach at about the same
// time.
Vector3 AI_pursuitPoint(const MatchPlayer& pursuer, const MatchPlayer& pursued);

// The direction and half the opening angle, in turns, of the player's own goal as seen from the ball. The
// goal is taken to be a fifth wider than it is.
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

// Returns a point ahead of the player. If he faces away from the goal that he attacks, the direction is
// mirrored towards it.
Vector3 TACTICS_zoneTarget(const MatchPlayer& player, ZoneReach kind);

// These functions return a polygon as region 0 of a diagram of its own, for the queries in
// ai/team/space/regions.h. A cone is a triangle whose base extends to either side of its centre by 8 * width
// (buildCone) or 8 * length / width (buildConeByDistance). It is empty if its width or length is 0.
VoronoiDiagram AISPACE_buildCone(Vector3 apex, Vector3 baseCentre, float width);
VoronoiDiagram AISPACE_buildConeByDistance(Vector3 apex, Vector3 baseCentre, float width);
// Returns the fan-shaped area in front of a player in which he can tackle. The heading is in turns.
VoronoiDiagram AISPACE_buildTackleReach(Vector3 position, float heading);
bool AISPACE_inTackleReach(const MatchPlayer& tackler, const MatchPlayer& target);
