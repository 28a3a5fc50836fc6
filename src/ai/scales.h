// One measure in another: units, metres and shares of the pitch, degrees and radians, a value's place in a
// range.
#pragma once

#include "ai/geometry.h"
#include "match/core/match.h"
#include "match/core/measure.h"

inline constexpr float kMetresPerUnit = 0.0190625f;

constexpr Vector3 AI_toMetresXZ(Vector3 point)
{
    return {point.x * kMetresPerUnit, 0, point.z * kMetresPerUnit};
}
inline float AI_distanceMetres(Vector3 a, Vector3 b)
{
    return MATCHMATH_planarDistance(AI_toMetresXZ(a), AI_toMetresXZ(b));
}
inline float AI_metresToPitchFraction(float metres) // of its length
{
    return metres / (match().pitch.length * kMetresPerUnit);
}
inline float AI_pitchFractionToMetres(float fraction)
{
    return match().pitch.length * kMetresPerUnit * fraction;
}

constexpr float AI_radToDeg(float radians)
{
    return radians * 360 * kTurnsPerRadian;
}
constexpr float AI_degToRad(float degrees)
{
    return MATCHMATH_degreesToTurns(degrees * kRadiansPerTurn);
}

// Farther from 0 than the limit, on the limit's side.
constexpr bool AI_isBeyond(float limit, float value)
{
    return limit >= 0 ? value > limit : value < limit;
}
// 0 at a, 1 at b.
constexpr float AI_inverseLerp(float value, float a, float b)
{
    return (value - a) / (b - a);
}
// The same within 0..1, for a below b. An empty range answers its one value.
constexpr float AI_clampedFraction(float value, float a, float b)
{
    const float kept = value < a ? a : std::min(value, b);
    return a == b ? a : AI_inverseLerp(kept, std::min(a, b), std::max(a, b));
}
// From the range a..b to the same place in c..d.
constexpr float TACTICS_remap(float value, float a, float b, float c, float d)
{
    return c + AI_inverseLerp(value, a, b) * (d - c);
}
