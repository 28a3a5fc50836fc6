// How a task drives its player: a point to go to, a speed and a facing, which the actor then follows at its
// own pace. Headings are in turns, speeds in units per frame.
#pragma once

#include "geom2d/measure.h"
#include "match/core/actors.h"

// The change of speed in a frame, unless a task sets its own.
inline constexpr float kUsualAcceleration = 0.4f;

// The player heads for the point and slows down before it.
inline void AI_setSteerTarget(const MatchPlayer& player, Vector3 point)
{
    ACTOR_of(player).setMoveTarget(point, true);
}
// These keep the target. After AI_stopSteering the player runs through it without slowing down.
inline void AI_resumeSteering(const MatchPlayer& player)
{
    ACTOR_of(player).setArriving(true);
}
inline void AI_stopSteering(const MatchPlayer& player)
{
    ACTOR_of(player).setArriving(false);
}
inline void AI_standStill(const MatchPlayer& player)
{
    AI_setSteerTarget(player, PLAYER_getPosition(player));
}

// Asks for a speed, up to the player's top speed.
inline void AI_setSpeed(const MatchPlayer& player, float speed)
{
    ACTOR_of(player).setSpeed(speed);
}
inline float AI_maxSpeed(const MatchPlayer& player)
{
    return ACTOR_of(player).getMaxSpeed();
}

inline void AI_setHeadingValue(const MatchPlayer& player, float heading)
{
    ACTOR_of(player).setTargetFacing(heading);
}
inline void AI_faceToward(const MatchPlayer& player, Vector3 point)
{
    ACTOR_of(player).setTargetFacing(point);
}
inline void AI_faceBall(const MatchPlayer& player)
{
    AI_faceToward(player, match().ball.position);
}

inline float AI_distanceToTarget(const MatchPlayer& player)
{
    return MATCHMATH_planarDistance(ACTOR_of(player).getMoveTarget(), PLAYER_getPosition(player));
}
// Tells whether the player faces within 15 degrees of the heading that he was given.
inline bool AI_isFacingTarget(const MatchPlayer& player)
{
    return MATCHMATH_absWrapTurn(ACTOR_of(player).getTargetFacing() - PLAYER_getFacing(player)) < 1.0f / 24;
}

// The player faces where he is going until he is within `near` units of his target, and then the ball.
inline void AI_faceTravelOrBall(const MatchPlayer& player, float near)
{
    if (AI_distanceToTarget(player) < near)
        AI_faceBall(player);
    else
        AI_faceToward(player, ACTOR_of(player).getMoveTarget());
}
