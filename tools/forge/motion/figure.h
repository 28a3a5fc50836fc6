// The body as the generator bends it: a posture in angles that people can write, and legs that reach for the
// ground. Everything here is metres and, in a posture, degrees.
#pragma once

#include "forge/motion/clip.h"

namespace Motion
{

// Where the body's parts stand among the bones that clips move. An arm's bones come 6, a leg's 4 later for
// the right side.
enum ClipBone
{
    kPelvis,
    kWaist,
    kSpine,
    kChest,
    kNeck,
    kHead,
    kCollar,
    kShoulder,
    kUpperArm,
    kElbow,
    kForearm,
    kWrist,
    kHip = 18,
    kKnee,
    kAnkle,
    kToes
};
enum Side
{
    kLeft,
    kRight
};
// The sign of x on that side of the body.
constexpr float signOf(int side)
{
    return side == kLeft ? 1.0f : -1.0f;
}
constexpr int arm(int bone, int side)
{
    return bone + 6 * side;
}
constexpr int leg(int bone, int side)
{
    return bone + 4 * side;
}

// From the ankle of a foot that stands: to the sole, to the heel's end, to the ball of the foot.
inline constexpr float kSole = 0.10f, kHeel = 0.08f, kBallOfFoot = 0.105f, kToeTip = 0.15f;
inline constexpr float kToeJoint = 0.025f; // above the sole: there the foot rolls off the ground
inline constexpr float kBallRadius = 0.11f;

// + bends forward, leans to the right, turns left.
struct Bend
{
    float forward = 0, right = 0, left = 0;
};
// + lifts the limb forward, away from the body, turns it outwards.
struct ArmPosture
{
    float forward = 0, out = 0, turn = 0, elbow = 0;
};
// + turns the palm forward, bends the wrist towards the back of the hand.
struct HandPosture
{
    float turn = 0, back = 0;
};
struct LegPosture
{
    float forward = 0, out = 0, turn = 0, knee = 0;
    float toesUp = 0, toesOut = 0, edgeUp = 0; // the outer edge
};

// 0 everywhere is standing straight with hanging arms.
struct Posture
{
    float left = 0, ahead = 0, heading = 0; // the root, in the axes of the motion's start
    float height = 0.972f;                  // of the pelvis
    Bend pelvis, back, head;
    std::array<ArmPosture, 2> arms;
    std::array<LegPosture, 2> legs;
    std::array<HandPosture, 2> hands;
};

Quaternion turnAbout(Vector3 axis, float degrees);
Quaternion inverse(Quaternion q);
Vector3 rotated(Vector3 v, Quaternion by);
Vector3 turned(Vector3 v, float turns); // about the upright, + to the left
// The shortest rotation that brings one direction to another.
Quaternion turnFromTo(Vector3 from, Vector3 to);

ClipFrame frameOf(const Posture& posture);
void bendHand(ClipFrame& frame, HandPosture posture, int side);

struct Placed
{
    Vector3 joint;
    Quaternion turn;
};
using Placement = std::array<Placed, kClipBones>;
// As seen from the root, or from where the motion began.
Placement placeFromRoot(const Body& body, const ClipFrame& frame);
Placement placeOnPitch(const Body& body, const ClipFrame& frame);
// Converts a place on the pitch to the axes of this frame's root.
Vector3 fromRoot(const ClipFrame& frame, Vector3 onPitch);

// The ankle of a foot that rests on the ball of the foot, or on its heel when the toes are up (turns).
Placed standingAnkle(Vector3 ball, Quaternion facing, float toesUp);
// Of heel and toes, from the ankle.
float lowestOfFoot(Quaternion ankle);

// Bends hip, knee and ankle so that the foot stands there; the knee stays on its side. From the root. The
// answer is how far the leg is too short. It never gets quite straight: there the knee would jump.
float reachFor(const Body& body, ClipFrame& frame, int side, const Placed& ankle, float stretched = 0.998f);

ClipFrame mirrored(const Body& body, const ClipFrame& frame);
// Blends only the poses; the root is taken from a.
ClipFrame blended(const ClipFrame& a, const ClipFrame& b, float share);

} // namespace Motion
