// Conversions for the AI: between units, metres and fractions of the pitch, between degrees and radians, and
// between ranges of values.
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
inline float AI_metresToPitchFraction(float metres) // a fraction of the pitch's length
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

// Converts to and from a 16.16 fixed-point scale whose unit is 1.143 float units. The conversion to fixed
// point truncates to a whole number.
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
// If lowest is above highest, the lower bound is tested first.
constexpr float AI_clampFloat(float value, float lowest, float highest)
{
    return value < lowest ? lowest : std::min(value, highest);
}

// Tells whether the value has the limit's sign and is farther from 0.
constexpr bool AI_isBeyond(float limit, float value)
{
    return limit >= 0 ? value > limit : value < limit;
}
// Returns 0 for the value a and 1 for b, without clamping.
constexpr float AI_inverseLerp(float value, float a, float b)
{
    return (value - a) / (b - a);
}
// As AI_inverseLerp for a < b, clamped to 0..1. If a equals b, it returns a.
constexpr float AI_clampedFraction(float value, float a, float b)
{
    return a == b ? a : AI_inverseLerp(AI_clampFloat(value, a, b), std::min(a, b), std::max(a, b));
}
// Maps the value linearly from the range a..b to the range c..d.
constexpr float TACTICS_remap(float value, float a, float b, float c, float d)
{
    return c + AI_inverseLerp(value, a, b) * (d - c);
}
