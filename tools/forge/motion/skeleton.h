// The body as content/motion/skeleton.txt describes it: for those who make motions, and for the compiler that
// turns it into the game's skeleton.
#pragma once

#include "forge/forge.h"
#include "system/quaternion.h"

#include <array>

namespace Motion
{

inline constexpr int kBones = 51;
inline constexpr int kClipBones = 26;                 // the first ones: clips move no others
inline constexpr float kUnitsPerMetre = 16 / 0.3048f; // 16 units are a foot

struct Bone
{
    std::string name;
    int parent = -1; // always an earlier bone; -1 for the pelvis
    int mirror = 0;  // the same bone of the other side, itself for those in the middle
    Vector3 joint;   // from the parent's joint, in metres: x left, y up, z forward
};
using Body = std::array<Bone, kBones>;

// Fails with file and line.
Body readBody(std::string_view text, std::string_view file);
inline Body readBody(const Forge::Place& place)
{
    constexpr std::string_view kFile = "content/motion/skeleton.txt";
    return readBody(place.readText(kFile), kFile);
}
int findBone(const Body& body, std::string_view name); // -1 when there is none

// The game's bones have their own axes: x back, y up, z to the left, so that a bone's mirror partner only has
// another sign of z.
constexpr Vector3 toBone(Vector3 v)
{
    return {-v.z, v.y, v.x};
}
constexpr Quaternion toBone(Quaternion q)
{
    return {-q.z, q.y, q.x, q.w};
}
inline const Quaternion kPelvisAtRest = QUAT_rotation({0, 1, 0}, 0.25f); // the others have none

} // namespace Motion
