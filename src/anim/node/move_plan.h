// The plan of a targeted move: a turn on a circle, a straight run with a speed profile, and another turn.
// TargetedMoveNode plays it. Positions are relative to the start of the move.
//
// Angles are turns, times are frames of 1/60 s, speeds are pitch units per frame.
#pragma once

#include "anim/bank/move_group.h"
#include "system/state_hash.h"

#include <optional>

namespace Animation
{

// Above this speed a runner can change direction by only kFastTurnRate turns a frame.
inline constexpr float kFastTurnAbove = 4, kFastTurnRate = 0.02f;

// Returns how fast a runner on a planned path changes direction, in turns per frame.
inline float ANIM_turnRate(float speed)
{
    return speed > kFastTurnAbove ? kFastTurnRate : 0.06f;
}

struct LocomotionState
{
    float facing = 0, moveDirection = 0, phase = 0, speed = 0;

    float bodyAngle() const { return MATCHMATH_wrapTurn(facing - moveDirection); }
    void addTo(StateHash& hash) const { hash.add(facing, moveDirection, phase, speed); }
};

enum class TurnSide : std::uint8_t
{
    left, // the heading grows
    right
};

struct MoveRequest
{
    LocomotionState start, end;
    float distance = 0, heading = 0; // of the target, from the start
    float duration = 0;              // 0 or less: as fast as possible
};

struct MovePlan
{
    struct Point
    {
        Vector3 position;
        float moveDirection, speed;
    };

    // An arc at constant speed. With radius 0 it is a turn on the spot.
    struct Turn
    {
        Vector3 centre;
        TurnSide side = TurnSide::left;
        float radius = 0, speed = 0;
        float startDirection = 0, sweep = 0; // the sweep is negative to the right

        float length() const { return std::fabs(sweep) * kRadiansPerTurn * radius; }
        float duration() const { return std::fabs(sweep) / ANIM_turnRate(speed); }
        Point at(float time) const;
        void addTo(StateHash& hash) const { hash.add(centre, side, radius, speed, startDirection, sweep); }
    };

    // A part of the straight run with constant acceleration.
    struct Ramp
    {
        float duration = 0, startSpeed = 0, acceleration = 0;

        float speedAt(float time) const { return startSpeed + acceleration * time; }
        float distanceAt(float time) const { return (acceleration * time / 2 + startSpeed) * time; }
        void addTo(StateHash& hash) const { hash.add(duration, startSpeed, acceleration); }
    };

    Turn firstTurn;
    Vector3 runStart;
    float runHeading = 0, runLength = 0;
    std::array<Ramp, 3> ramps; // to the peak speed, at it, and to the end speed
    Turn lastTurn;
    LocomotionState start, end; // as requested, but who stands takes the direction of the path
    float duration = 0;
    float phaseDrift = 0; // added to the phase every frame, so that the move ends on the wanted foot

    // Returns where the runner is at a time; after the end, where he arrives.
    Point at(float time) const;
    void addTo(StateHash& hash) const
    {
        hash.add(firstTurn, runStart, runHeading, runLength, ramps, lastTurn, start, end, duration,
                 phaseDrift);
    }
};

// Plans the shortest path for a request, at no more than `speedCap` and the group's top speed on the
// straight. `firstSide` fixes the side of the first turn, where a path exists for it. Returns nothing when
// the target cannot be reached in the wanted time.
std::optional<MovePlan> ANIM_planMove(const MoveGroup& group, const MoveRequest& request, float speedCap,
                                      std::optional<TurnSide> firstSide = {});

struct QuadraticRoots
{
    int count = 0;
    std::array<float, 2> values{};
};
// Returns the real solutions of a x^2 + b x + c = 0, the one of the larger magnitude first.
QuadraticRoots ANIM_solveQuadratic(float a, float b, float c);

} // namespace Animation
