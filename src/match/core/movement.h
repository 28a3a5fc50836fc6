// Bearings, travel times and depths of a player. Angles are in turns, times in frames.
#pragma once

#include "geom2d/measure.h"
#include "match/core/actors.h"

// Returns the heading from the player to the point; 0 if he stands on it.
inline float PLAYER_angleToPoint(const MatchPlayer& player, Vector3 point)
{
    return MATCHMATH_heading(PLAYER_getPosition(player), point);
}
inline float PLAYER_angleToBall(const MatchPlayer& player)
{
    return PLAYER_angleToPoint(player, match().ball.position);
}
inline float PLAYER_distanceTo(const MatchPlayer& player, Vector3 point)
{
    return MATCHMATH_planarDistance(PLAYER_getPosition(player), point);
}
inline float PLAYER_distanceToPlayer(const MatchPlayer& player, const MatchPlayer& other)
{
    return PLAYER_distanceTo(player, PLAYER_getPosition(other));
}

inline bool PLAYER_isInOwnHalf(const MatchPlayer& player)
{
    return FIELD_isInHalf(player.team->defendedEnd, PLAYER_getPosition(player).z);
}
inline Third PLAYER_getThird(const MatchPlayer& player)
{
    return FIELD_getThird(player.team->defendedEnd, PLAYER_getPosition(player).z);
}

// A quarter of the circle around a player.
enum class FacingSector : std::uint8_t
{
    ahead,
    behind,
    right,
    left
};
FacingSector PLAYER_getFacingDifference(const MatchPlayer& player, Vector3 point);

// Returns the time for a distance, speeding up or slowing down from one speed to the other on the way.
float MATCHMATH_timeToTravel(float startSpeed, float distance, float endSpeed);
// The same for a runner who must first turn from his facing to the bearing.
float PLAYER_timeToTurnAndRun(float facing, float bearing, float speed, float topSpeed, float distance);

// Returns the sign of z towards the goal that the team attacks.
inline float TEAM_forwardSign(const MatchTeam& team)
{
    return team.defendedEnd == 0 ? 1.0f : -1.0f;
}
inline float TEAM_attackHeading(const MatchTeam& team)
{
    return team.defendedEnd == 0 ? 0.0f : 0.5f;
}
inline Vector3 TEAM_attackedGoal(const MatchTeam& team)
{
    return match().pitch.goalCentres[1 - team.defendedEnd];
}

// Returns how far the player stands beyond the second-last opponent, or beyond a held ball that is farther
// forward: negative when he is onside, kNotOffside in his own half.
inline constexpr float kNotOffside = -1600;
float PLAYER_offsideDepth(const MatchPlayer& player);
