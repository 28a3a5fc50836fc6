/*
 * Poses an arm so that its palm reaches a wanted place. moveWrist solves elbow and shoulder
 * directly, turnPalm sets the hand, and movePalm alternates the two on a copy of the frame before
 * it blends the arm in. Angles are in turns unless marked as degrees.
 */
#include "forge/motion/arms.h"

#include "system/angle.h"

namespace Motion
{

Vector3 palmOf(const Placement& placement, int side)
{
    constexpr float kHalfThickness = 0.02f;
    const Placed& wrist = placement[arm(kWrist, side)];
    return wrist.joint + rotated({-signOf(side) * kHalfThickness, -kPalmFromWrist, 0}, wrist.turn);
}

void moveWrist(const Body& body, ClipFrame& frame, int side, Vector3 wrist)
{
    constexpr float kStretched = 0.995f, kFolded = 0.16f; // share of the arm's length; metres
    const int shoulder = arm(kShoulder, side), elbow = arm(kElbow, side);
    const float upper = -body[arm(kUpperArm, side)].joint.y - body[elbow].joint.y,
                lower = -body[arm(kForearm, side)].joint.y - body[arm(kWrist, side)].joint.y;
    Placement placement = placeFromRoot(body, frame);
    const Vector3 from = placement[shoulder].joint, way = wrist - from;
    const float length = std::clamp(VEC3_length(way), kFolded, (upper + lower) * kStretched);
    // Law of cosines for the angle inside the elbow; the clamp above keeps the reach short of a
    // straight arm. With both parts 0.3 long and a length of 0.3 the cosine is 0.5, a sixth of a
    // turn, so the elbow gets 1/6 - 1/2 = -1/3 turn. A straight arm would get 0.
    const float inner = MATH_acos((upper * upper + lower * lower - length * length) / (2 * upper * lower));
    frame.rotations[elbow] = QUAT_rotation({1, 0, 0}, inner - 0.5f);

    // The new elbow has moved the wrist, so the pose is worked out again; the shoulder's joint is
    // still at from.
    placement = placeFromRoot(body, frame);
    const Quaternion swing = turnFromTo(placement[arm(kWrist, side)].joint - from, way);
    // The swing is in the root's axes, the stored rotation in the collar's.
    frame.rotations[shoulder] =
        QUAT_normalize(inverse(placement[arm(kCollar, side)].turn) * swing * placement[shoulder].turn);
}

static void turnPalm(const Body& body, ClipFrame& frame, int side, Vector3 facing)
{
    constexpr float kMostTwist = 135, kMostBend = 60; // degrees
    const Quaternion forearm = placeFromRoot(body, frame)[arm(kElbow, side)].turn;
    const Vector3 wanted = VEC3_normalize(rotated(facing, inverse(forearm)));
    const float twist = MATH_atan2(wanted.z, -signOf(side) * wanted.x) * 360,
                bend = MATH_atan2(-wanted.y, std::sqrt(wanted.x * wanted.x + wanted.z * wanted.z)) * 360;
    // Beyond its range the twist returns to 0 at half a turn, so that it never flips from one limit to the
    // other.
    const float possible =
        std::min(std::fabs(twist), (180 - std::fabs(twist)) * kMostTwist / (180 - kMostTwist));
    // A twist of 150 degrees becomes min(150, 30 * 3) = 90.
    bendHand(frame, {std::copysign(possible, twist), std::clamp(bend, -kMostBend, kMostBend)}, side);
}

void movePalm(const Body& body, ClipFrame& frame, int side, Vector3 place, std::optional<Vector3> facing,
              float share)
{
    // Turning the hand moves the palm and moving the arm turns the hand, so both are repeated.
    constexpr int kPasses = 4;
    ClipFrame reached = frame;
    for (int pass = 0; pass < kPasses; ++pass)
    {
        if (facing)
            turnPalm(body, reached, side, *facing);
        const Placement placement = placeFromRoot(body, reached);
        // Moving the arm comes last in a pass, so the place wins over the direction.
        moveWrist(body, reached, side, placement[arm(kWrist, side)].joint + place - palmOf(placement, side));
    }
    for (int bone = arm(kShoulder, side); bone <= arm(kWrist, side); ++bone)
        frame.rotations[bone] = QUAT_blend(frame.rotations[bone], reached.rotations[bone], share);
}

} // namespace Motion
