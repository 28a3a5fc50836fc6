/*
 * Keeps a body that lies or falls out of the ground, which is at height 0. settleBody moves the
 * whole body by its pelvis; keepArmsAboveGround bends only the arms. Settling carries the arms
 * along, so arms cleared beforehand can end up in the ground again.
 */
#include "forge/motion/ground.h"

#include "forge/motion/arms.h"

namespace Motion
{

// Negative when some flesh is below the ground.
static float clearanceOfBody(const Body& body, const ClipFrame& frame)
{
    const Placement placement = placeFromRoot(body, frame);
    float lowest = std::numeric_limits<float>::max();
    for (const Flesh& flesh : kBearingFlesh)
        lowest = std::min(lowest, placement[flesh.bone].joint.y - flesh.radius);
    return lowest;
}

void settleBody(const Body& body, std::span<ClipFrame> frames, std::span<const float> rests)
{
    for (std::size_t i = 0; i < frames.size(); ++i)
    {
        const float clearance = clearanceOfBody(body, frames[i]);
        // A sunken body is lifted all the way, a floating one lowered by its frame's share: -0.05
        // raises it by 0.05, while 0.2 with a rest of 0.5 lowers it by 0.1. Needs one rest for
        // each frame.
        frames[i].pelvis.y -= clearance < 0 ? clearance : clearance * rests[i];
    }
}

// Turns a bone by a rotation that is given in the root's axes.
static void turnBone(const Body& body, ClipFrame& frame, const Placement& placement, int bone, Quaternion by)
{
    // The parent's turn is taken off again, because a frame stores each rotation relative to the
    // parent. The placement must come from this frame as it is now.
    frame.rotations[bone] =
        QUAT_normalize(inverse(placement[body[bone].parent].turn) * by * placement[bone].turn);
}

// Swings the elbow upwards about the line from shoulder to wrist until it is clear, or can get no higher.
static void liftElbow(const Body& body, ClipFrame& frame, int side)
{
    constexpr float kStep = 1, kMostSwing = 120; // degrees
    const Placement placement = placeFromRoot(body, frame);
    const Vector3 shoulder = placement[arm(kShoulder, side)].joint,
                  axis = VEC3_normalize(placement[arm(kWrist, side)].joint - shoulder),
                  elbow = placement[arm(kElbow, side)].joint - shoulder;
    const auto heightAt = [&](float degrees)
    { return shoulder.y + rotated(elbow, turnAbout(axis, degrees)).y; };
    // Tries a degree each way to learn which one lifts the elbow.
    const float step = heightAt(kStep) > heightAt(-kStep) ? kStep : -kStep;
    float swing = 0;
    while (heightAt(swing) < kElbowRadius && heightAt(swing + step) > heightAt(swing) &&
           std::fabs(swing) < kMostSwing)
        swing += step;
    // The wrist lies on the axis and stays in place, but the hand turns with the arm.
    if (swing != 0)
        turnBone(body, frame, placement, arm(kShoulder, side), turnAbout(axis, swing));
}

static void layHandFlat(const Body& body, ClipFrame& frame, int side)
{
    constexpr float kFingerRadius = 0.012f;
    const Placement placement = placeFromRoot(body, frame);
    const Placed& wrist = placement[arm(kWrist, side)];
    const Vector3 hand = rotated({0, -kFingertipsFromWrist, 0}, wrist.turn);
    // Negative while the wrist is higher than the fingers are thick.
    const float lowest = kFingerRadius - wrist.joint.y; // of the fingertips, from the wrist
    if (hand.y >= lowest)
        return;
    // Keeps the hand's length: what the fingertips may drop and how far they lie out are the short
    // sides of a right triangle. The max covers a wrist too low for that.
    const float along =
        std::sqrt(std::max(kFingertipsFromWrist * kFingertipsFromWrist - lowest * lowest, 0.0f));
    const Vector3 flat = VEC3_scaletolength({hand.x, 0, hand.z}, along) + Vector3{0, lowest, 0};
    turnBone(body, frame, placement, arm(kWrist, side), turnFromTo(hand, flat));
}

void keepArmsAboveGround(const Body& body, std::span<ClipFrame> frames)
{
    for (ClipFrame& frame : frames)
        for (const int side : {kLeft, kRight})
        {
            // Wrist, elbow, hand, in this order: each step moves what comes after it, and so each
            // places the arm anew.
            const Vector3 wrist = placeFromRoot(body, frame)[arm(kWrist, side)].joint;
            if (wrist.y < kWristRadius)
                moveWrist(body, frame, side, {wrist.x, kWristRadius, wrist.z});
            liftElbow(body, frame, side);
            layHandFlat(body, frame, side);
        }
}

} // namespace Motion
