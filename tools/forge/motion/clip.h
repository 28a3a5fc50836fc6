// A clip: how a body moves, frame by frame. The motion generator makes them; here they become members of the
// pose archive, from which the game plays them.
//
// All is given in metres, turns (1 is a full circle) and the player's own axes: x to his left, y up, z
// forward. Rotations are the program's usual ones (system/quaternion.h).
#pragma once

#include "forge/motion/skeleton.h"
#include "system/quaternion.h"

namespace Motion
{

struct ClipFrame
{
    // The root is the point on the ground that the player's position follows. It starts at 0, 0 and looks
    // along +z; the axes stay those of the start.
    float rootX = 0, rootZ = 0;
    float heading = 0; // + turns left; may exceed a full turn, but changes by less than half a turn a frame

    // From the root, turned into its heading.
    Vector3 pelvis;
    Vector3 ball; // its centre, for moves that lead or hold one

    // Of each bone in its parent, the pelvis in the root: none when he stands straight with hanging arms.
    std::array<Quaternion, kClipBones> rotations;
};

struct Clip
{
    std::string name; // up to 9 characters, without a dot
    int framesPerSecond = 60;
    std::vector<ClipFrame> frames;
};

// The member of the archive. Fails with the clip's name when it cannot be stored.
std::vector<std::byte> encodeClip(const Clip& clip);
// The archive: all clips, and the body at rest.
std::vector<std::byte> encodeClips(const Body& body, std::span<const Clip> clips);

} // namespace Motion
