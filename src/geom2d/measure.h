// Distances and headings on the ground plane (x, z); heights are ignored unless a comment says otherwise.
// Every angle in this file is in turns (1 = 360 degrees). Heading 0 points along +z, heading 0.25 along +x.
#pragma once

#include "system/angle.h"
#include "system/vector.h"

#include <algorithm>

// Approximates the length of (dx, dz) without a square root: never too short, at most an eighth too long.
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

// Returns the heading from one point to another, in turns.
inline float MATCHMATH_heading(Vector3 from, Vector3 to)
{
    return MATH_atan2(to.x - from.x, to.z - from.z);
}

// Returns a vector of this length on the ground along a heading (in turns), with `rise` as its y.
inline Vector3 MATCHMATH_fromHeading(float heading, float length, float rise = 0)
{
    const SineCosine direction = MATH_sincos(heading);
    return {direction.sine * length, rise, direction.cosine * length};
}

// Returns the size of a difference of headings, the shorter way round: 0 to 0.5 turns.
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

struct PlaneDifference
{
    float length, dx, dz;
};

// Returns the vector from b to a and its length.
inline PlaneDifference PLANE_difference(Vector3 a, Vector3 b)
{
    const float dx = a.x - b.x, dz = a.z - b.z;
    return {std::sqrt(dx * dx + dz * dz), dx, dz};
}

// As PLANE_difference, with the length approximated like MATCHMATH_octagonalDistance. The two add in a
// different order and so round differently: replacing one by the other would change how matches play.
inline PlaneDifference PLANE_approxdistance(Vector3 a, Vector3 b)
{
    const float dx = a.x - b.x, dz = a.z - b.z;
    const float sideX = std::fabs(dx), sideZ = std::fabs(dz);
    return {sideX > sideZ ? sideX + sideZ * 0.5f : sideZ + sideX * 0.5f, dx, dz};
}

struct PlaneHeading
{
    float distance, heading;
};

// Returns the distance and the heading (in turns) from the origin to the point.
inline PlaneHeading PLANE_distanceheading(Vector3 point, Vector3 origin = {})
{
    const PlaneDifference way = PLANE_difference(point, origin);
    return {way.length, MATH_atan2(way.dx, way.dz)};
}

// Returns the point moved along a heading (in turns). Its height is kept.
inline Vector3 PLANE_offset(Vector3 point, float distance, float heading)
{
    const auto [sine, cosine] = MATH_sincos(heading);
    return {point.x + distance * sine, point.y, point.z + distance * cosine};
}
