// A pose is an array with one BonePose for each bone of a skeleton. Channels write it, and the skeleton turns
// it into matrices.
#pragma once

#include "system/quaternion.h"

#include <bitset>
#include <span>

namespace QVGLAnim
{

// A bone's transform relative to its parent.
struct BonePose
{
    Vector3 scale = {1, 1, 1};
    float xFactor = 1; // an extra scale along the parent's x axis
    Quaternion rotation;
    Vector3 translation;
    float weight = 1;
};
static_assert(sizeof(BonePose) == 48);

using PoseSpan = std::span<BonePose>;

// Some records address a pose as one array of floats. A slot is an index into that array.
inline constexpr int kSlotsPerBone = sizeof(BonePose) / sizeof(float);
constexpr int rotationSlot(int bone)
{
    return bone * kSlotsPerBone + int(offsetof(BonePose, rotation) / sizeof(float));
}
constexpr int translationSlot(int bone)
{
    return bone * kSlotsPerBone + int(offsetof(BonePose, translation) / sizeof(float));
}
inline std::span<float> slotsOf(PoseSpan pose)
{
    return {reinterpret_cast<float*>(pose.data()), pose.size() * kSlotsPerBone};
}

// Selects bones by their index. Where a function takes a pointer to a mask, null selects all bones.
using BoneMask = std::bitset<256>;

// Return the rotation or translation reflected in the bone's xy plane, as its mirror partner needs it.
constexpr Quaternion mirrored(Quaternion q)
{
    return {-q.x, -q.y, q.z, q.w};
}
constexpr Vector3 mirrored(Vector3 v)
{
    return {v.x, v.y, -v.z};
}

// Returns the rotation followed by half a turn about the vertical axis.
constexpr Quaternion turnedRound(Quaternion q)
{
    return {q.z, q.w, -q.x, -q.y};
}

} // namespace QVGLAnim
