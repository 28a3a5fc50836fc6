// All motion of the game, made from the texts in content/motion: key poses (poses/), gait figures (gaits.txt)
// and what to make of them (clips/). The archive of clips and the compiler of moves ask here.
#pragma once

#include "forge/motion/clip.h"

namespace Motion
{

// Left and right in pairs: see mirrored().
enum class BallPart
{
    leftFoot,
    rightFoot,
    leftThigh,
    rightThigh,
    leftHand,
    rightHand,
    hip,
    belly,
    chest,
    head
};

constexpr bool isPaired(BallPart part)
{
    return part <= BallPart::rightHand;
}
constexpr BallPart mirrored(BallPart part)
{
    return isPaired(part) ? BallPart(int(part) ^ 1) : part;
}
// Returns the Side of a paired part.
constexpr int sideOf(BallPart part)
{
    return int(part) & 1;
}
constexpr bool isFoot(BallPart part)
{
    return part == BallPart::leftFoot || part == BallPart::rightFoot;
}
constexpr bool isThigh(BallPart part)
{
    return part == BallPart::leftThigh || part == BallPart::rightThigh;
}
constexpr bool isHand(BallPart part)
{
    return part == BallPart::leftHand || part == BallPart::rightHand;
}

// The place on a part of the body where the ball is met.
enum class Spot
{
    middle, // of the chest, a thigh, the forehead, a hand
    inside,
    outside,
    instep,
    sole,
    heel,
    toe
};

// The ball is met; the clip's frames say where it is then.
struct BallTouch
{
    BallPart with = BallPart::rightFoot;
    int first = 0;
    int last = 0; // a hand holds the ball from the first frame to this one and then lets go; else the first
    Spot spot = Spot::middle;
};

struct Recording
{
    Clip clip;
    bool loop = false; // the last frame is the first one, moved on
    std::vector<BallTouch> touches;
};

// Sorted by name. The same texts give the same bytes.
std::vector<Recording> generateRecordings(const Forge::Place& place);

} // namespace Motion
