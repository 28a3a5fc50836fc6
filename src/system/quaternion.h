// Rotations as quaternions, used for poses and for the ball's orientation.
#pragma once

#include "system/vector.h"

struct Quaternion
{
    float x = 0, y = 0, z = 0, w = 1;

    friend constexpr bool operator==(Quaternion, Quaternion) = default;
};
static_assert(sizeof(Quaternion) == 16 && std::is_trivially_copyable_v<Quaternion>);

// The product applies the rotation b first, then a.
constexpr Quaternion operator*(Quaternion a, Quaternion b)
{
    return {a.w * b.x + a.x * b.w + a.y * b.z - a.z * b.y, a.w * b.y - a.x * b.z + a.y * b.w + a.z * b.x,
            a.w * b.z + a.x * b.y - a.y * b.x + a.z * b.w, a.w * b.w - a.x * b.x - a.y * b.y - a.z * b.z};
}

Quaternion QUAT_normalize(Quaternion q);
// The axis must have length 1. A rotation about +y adds its turns to a heading.
Quaternion QUAT_rotation(Vector3 axis, float turns);
// Interpolates linearly from a to b, by the shorter way, and normalises the result.
Quaternion QUAT_blend(Quaternion a, Quaternion b, float fraction);
