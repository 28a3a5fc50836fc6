// One measure in another: units, metres and shares of the pitch, degrees and radians, a value's place in a
// range.
#pragma once

#include "geom2d/geometry.h"
#include "geom2d/measure.h"
#include "match/core/match.h"
#include "system/fixed.h"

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

// To 16.16 in a measure whose unit is 1.143 of the value's, as a whole number of them; and back.
constexpr Fixed AI_floatToFixedScaled(float value)
{
    return Fixed(value * 0.8748975f) << 16;
}
constexpr float AI_fixedToFloatScaled(Fixed value)
{
    return float(value) / 65536 * 1.143f;
}

inline float AI_absFloat(float value)
{
    return std::fabs(value);
}
inline std::int64_t AI_absTruncate(float value)
{
    return std::int64_t(std::fabs(value));
}
// The bounds may come in either order.
constexpr int AI_clampInt(int a, int b, int value)
{
    return std::clamp(value, std::min(a, b), std::max(a, b));
}
// Where the bounds cross, the lower one is asked first.
constexpr float AI_clampFloat(float value, float lowest, float highest)
{
    return value < lowest ? lowest : std::min(value, highest);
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
    return a == b ? a : AI_inverseLerp(AI_clampFloat(value, a, b), std::min(a, b), std::max(a, b));
}
// From the range a..b to the same place in c..d.
constexpr float TACTICS_remap(float value, float a, float b, float c, float d)
{
    return c + AI_inverseLerp(value, a, b) * (d - c);
}
