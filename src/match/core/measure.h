// Distances and angles as the match measures them. Angles are turns (system/angle.h).
#pragma once

#include "system/angle.h"
#include "system/vector.h"

#include <algorithm>

// Near enough for comparisons, and cheap.
inline float MATCHMATH_octagonalDistance(float dx, float dz)
{
    const float a = std::fabs(dx), b = std::fabs(dz);
    return a + b - std::min(a, b) / 2;
}
inline float MATCHMATH_octagonalDistance(Vector3 from, Vector3 to)
{
    return MATCHMATH_octagonalDistance(to.x - from.x, to.z - from.z);
}

inline float MATCHMATH_planarLength(Vector3 v)
{
    return std::sqrt(v.x * v.x + v.z * v.z);
}
inline float MATCHMATH_planarDistance(Vector3 a, Vector3 b)
{
    return MATCHMATH_planarLength(a - b);
}

inline float MATCHMATH_heading(Vector3 from, Vector3 to)
{
    return MATH_atan2(to.x - from.x, to.z - from.z);
}

// That far along a heading, and up.
inline Vector3 MATCHMATH_fromHeading(float heading, float length, float rise = 0)
{
    const SineCosine direction = MATH_sincos(heading);
    return {direction.sine * length, rise, direction.cosine * length};
}

// How far apart two headings are when `turns` is their difference: 0..0.5.
inline float MATCHMATH_absWrapTurn(float turns)
{
    return std::fabs(MATCHMATH_wrapTurn(turns));
}

constexpr float MATCHMATH_degreesToTurns(float degrees)
{
    return degrees * 0.0027777778f;
}
constexpr float MATCHMATH_feetToUnits(float feet)
{
    return feet * 16;
}
