// What animations write: one record a bone.
#pragma once

#include "system/quaternion.h"

#include <bitset>
#include <span>

namespace QVGLAnim
{

// Some channels address its twelve numbers by their place.
struct BonePose
{
    Vector3 scale = {1, 1, 1};
    float xFactor = 1; // widens the bone along x without turning its children's scale
    Quaternion rotation;
    Vector3 translation;
    float weight = 1;
};
static_assert(sizeof(BonePose) == 48);

using PoseSpan = std::span<BonePose>;

// A choice of bones. Where one is asked for by pointer, null stands for all.
using BoneMask = std::bitset<256>;

// How a bone's partner on the other side stands: seen in a mirror that lies in the bone's x and y.
constexpr Quaternion mirrored(Quaternion q)
{
    return {-q.x, -q.y, q.z, q.w};
}
constexpr Vector3 mirrored(Vector3 v)
{
    return {v.x, v.y, -v.z};
}

// The same, half a turn further about the upright.
constexpr Quaternion turnedRound(Quaternion q)
{
    return {q.z, q.w, -q.x, -q.y};
}

} // namespace QVGLAnim
