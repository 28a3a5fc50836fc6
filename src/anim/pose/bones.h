// The bones of a player's skeleton, for code that needs their numbers or matrices but not the pose engine.
#pragma once

#include "system/matrix.h"

#include <array>

namespace Animation
{

inline constexpr int kPoseBones = 51;
inline constexpr int kClipBones = 26; // the first ones make up the body; the others are face and fingers

inline constexpr int kHeadBone = 5, kLeftHandBone = 11, kRightHandBone = 17;
inline constexpr int kLeftAnkleBone = 20, kRightAnkleBone = 24; // the bone behind each is that of the toes

// For each bone of the body, the matrix from its axes to the world's.
using WorldBones = std::array<Matrix44, kClipBones>;

} // namespace Animation
