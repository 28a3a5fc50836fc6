// Distances and headings on the pitch: the ground plane, where heights play no part.
#pragma once

#include "system/angle.h"
#include "system/vector.h"

struct PlaneDifference
{
    float length, dx, dz;
};

// The way from b to a.
inline PlaneDifference PLANE_difference(Vector3 a, Vector3 b)
{
    const float dx = a.x - b.x, dz = a.z - b.z;
    return {std::sqrt(dx * dx + dz * dz), dx, dz};
}

// The length is the larger side and half the smaller: up to an eighth too long, never too short. The
// game's rules of thumb are tuned to it.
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

// Where the point lies, seen from the origin.
inline PlaneHeading PLANE_distanceheading(Vector3 point, Vector3 origin = {})
{
    const PlaneDifference way = PLANE_difference(point, origin);
    return {way.length, MATH_atan2(way.dx, way.dz)};
}

// The point moved along the heading, its height kept.
inline Vector3 PLANE_offset(Vector3 point, float distance, float heading)
{
    const auto [sine, cosine] = MATH_sincos(heading);
    return {point.x + distance * sine, point.y, point.z + distance * cosine};
}
