/*
 * Builds frames out of postures and works out where the bones of a frame are. frameOf() turns the
 * degrees of a posture into the turn of each bone in its parent; place() multiplies these along
 * the skeleton into positions and turns in one space. reachFor() bends a leg so that its ankle
 * comes to a given place, and standingAnkle() tells that place for a foot on the ground. Products
 * of turns apply from right to left, and inverse() and rotated() hold only for quaternions of
 * length 1.
 */
#include "forge/motion/figure.h"

#include "system/angle.h"

namespace Motion
{

static constexpr Vector3 kAcross{1, 0, 0}, kUp{0, 1, 0}, kAhead{0, 0, 1};

Quaternion turnAbout(Vector3 axis, float degrees)
{
    return QUAT_rotation(axis, degrees / 360);
}

Quaternion inverse(Quaternion q)
{
    return {-q.x, -q.y, -q.z, q.w};
}

Vector3 rotated(Vector3 v, Quaternion by)
{
    const Vector3 axis{by.x, by.y, by.z}, across = 2 * VEC3_cross(axis, v);
    return v + by.w * across + VEC3_cross(axis, across);
}

Vector3 turned(Vector3 v, float turns)
{
    return rotated(v, QUAT_rotation(kUp, turns));
}

// The cross product and 1 plus the dot product, normalized, make the shortest turn. For opposite
// directions both vanish, and the lower bound keeps the length above 0.
Quaternion turnFromTo(Vector3 from, Vector3 to)
{
    from = VEC3_normalize(from);
    to = VEC3_normalize(to);
    const Vector3 axis = VEC3_cross(from, to);
    return QUAT_normalize({axis.x, axis.y, axis.z, std::max(1 + VEC3_dot(from, to), 1e-4f)});
}

static Quaternion turnOf(Bend bend)
{
    return turnAbout(kUp, bend.left) * turnAbout(kAcross, bend.forward) * turnAbout(kAhead, bend.right);
}

static Quaternion share(Quaternion turn, float part)
{
    return QUAT_blend({}, turn, part);
}

// The shoulder blade takes a share of what lifts the arm far, the bones in the middle of the arm half of
// what twists it: so the skin stays round.
static void bendArm(ClipFrame& frame, const ArmPosture& posture, int side)
{
    const float sign = signOf(side);
    const Quaternion swing = turnAbout(kAcross, -posture.forward) * turnAbout(kAhead, sign * posture.out);
    // The angle from hanging straight down. An arm held level has 90 degrees, 20 above the limit
    // of 70, so the shoulder blade takes a quarter of that, 5.
    const float raised = MATH_acos(std::clamp(-rotated({0, -1, 0}, swing).y, -1.0f, 1.0f)) * 360;
    const Quaternion shrug = turnAbout(kAhead, sign * std::max(0.0f, raised - 70) * 0.25f);
    const Quaternion twist = turnAbout(kUp, sign * posture.turn / 2);
    frame.rotations[arm(kCollar, side)] = shrug;
    // Takes the blade's share out again, so that the upper arm points as the posture asks.
    frame.rotations[arm(kShoulder, side)] = inverse(shrug) * swing * twist;
    frame.rotations[arm(kUpperArm, side)] = twist;
    frame.rotations[arm(kElbow, side)] = turnAbout(kAcross, -posture.elbow);
}

// The forearm and the wrist share the twist, so that the skin stays round.
void bendHand(ClipFrame& frame, HandPosture posture, int side)
{
    constexpr float kRelaxed = -8; // degrees towards the thumb
    const Quaternion twist = turnAbout(kUp, signOf(side) * posture.turn / 2);
    frame.rotations[arm(kForearm, side)] = twist;
    frame.rotations[arm(kWrist, side)] =
        twist * turnAbout(kAhead, signOf(side) * posture.back) * turnAbout(kAcross, kRelaxed);
}

static void bendLeg(ClipFrame& frame, const LegPosture& posture, int side)
{
    const float sign = signOf(side);
    // The leg turns about its own length first, then goes out, then forward. A positive turn about
    // x takes a hanging limb backwards, so forward has a minus and the knee has none.
    frame.rotations[leg(kHip, side)] = turnAbout(kAcross, -posture.forward) *
                                       turnAbout(kAhead, sign * posture.out) *
                                       turnAbout(kUp, sign * posture.turn);
    frame.rotations[leg(kKnee, side)] = turnAbout(kAcross, posture.knee);
    frame.rotations[leg(kAnkle, side)] = turnAbout(kAcross, -posture.toesUp) *
                                         turnAbout(kUp, sign * posture.toesOut) *
                                         turnAbout(kAhead, sign * posture.edgeUp);
}

ClipFrame frameOf(const Posture& posture)
{
    ClipFrame frame;
    frame.rootX = posture.left;
    frame.rootZ = posture.ahead;
    frame.heading = posture.heading / 360;
    frame.pelvis = {0, posture.height, 0};
    frame.rotations[kPelvis] = turnOf(posture.pelvis);
    const Quaternion back = turnOf(posture.back), head = turnOf(posture.head);
    frame.rotations[kWaist] = share(back, 0.5f);
    frame.rotations[kSpine] = share(back, 0.3f);
    // The chest gets what the waist and spine leave, so that the three together make exactly the
    // turn of the back.
    frame.rotations[kChest] = inverse(frame.rotations[kWaist] * frame.rotations[kSpine]) * back;
    frame.rotations[kNeck] = frame.rotations[kHead] = share(head, 0.5f);
    for (const int side : {kLeft, kRight})
    {
        bendArm(frame, posture.arms[side], side);
        bendHand(frame, posture.hands[side], side);
        bendLeg(frame, posture.legs[side], side);
    }
    return frame;
}

static Placement place(const Body& body, const ClipFrame& frame, const Placed& root)
{
    Placement placement;
    placement[kPelvis] = {root.joint + rotated(frame.pelvis, root.turn),
                          root.turn * frame.rotations[kPelvis]};
    // A parent must have a lower number than its children, since its place is read here.
    for (int bone = 1; bone < kClipBones; ++bone)
    {
        const Placed& parent = placement[body[bone].parent];
        placement[bone] = {parent.joint + rotated(body[bone].joint, parent.turn),
                           parent.turn * frame.rotations[bone]};
    }
    return placement;
}

Placement placeFromRoot(const Body& body, const ClipFrame& frame)
{
    return place(body, frame, {});
}

Placement placeOnPitch(const Body& body, const ClipFrame& frame)
{
    return place(body, frame, {{frame.rootX, 0, frame.rootZ}, QUAT_rotation(kUp, frame.heading)});
}

Vector3 fromRoot(const ClipFrame& frame, Vector3 onPitch)
{
    return turned(onPitch - Vector3{frame.rootX, 0, frame.rootZ}, -frame.heading);
}

// The foot tips over its toe joint when the toes point down and over the heel when they point up,
// so that what touches the ground keeps its place. At 0 both forms agree: the ankle is kSole above
// and kBallOfFoot behind the ball.
Placed standingAnkle(Vector3 ball, Quaternion facing, float toesUp)
{
    const Quaternion turn = facing * QUAT_rotation(kAcross, -toesUp);
    if (toesUp <= 0)
        return {ball + Vector3{0, kToeJoint, 0} + rotated({0, kSole - kToeJoint, -kBallOfFoot}, turn), turn};
    return {ball - rotated({0, 0, kHeel + kBallOfFoot}, facing) + rotated({0, kSole, kHeel}, turn), turn};
}

float lowestOfFoot(Quaternion ankle)
{
    return std::min(rotated({0, -kSole, kToeTip}, ankle).y, rotated({0, -kSole, -kHeel}, ankle).y);
}

float reachFor(const Body& body, ClipFrame& frame, int side, const Placed& ankle, float stretched)
{
    const int hip = leg(kHip, side), knee = leg(kKnee, side), foot = leg(kAnkle, side);
    const float thigh = -body[knee].joint.y, shin = -body[foot].joint.y;
    const Quaternion pelvis = frame.rotations[kPelvis];
    const Vector3 from = frame.pelvis + rotated(body[hip].joint, pelvis), way = ankle.joint - from;
    // Beyond these limits the leg only points at the ankle; what is missing at the far end is
    // returned.
    const float longest = (thigh + shin) * stretched, wanted = VEC3_length(way),
                length = std::clamp(wanted, 0.2f, longest);
    // By the law of cosines: with thigh, shin and length all 0.4 the angle is 60 degrees, so the
    // knee bends by 180 - 60 = 120.
    const float inner =
        MATH_acos((thigh * thigh + shin * shin - length * length) / (2 * thigh * shin)); // behind the knee
    const Quaternion bent = QUAT_rotation(kAcross, 0.5f - inner);
    const Vector3 now = Vector3{0, -thigh, 0} + rotated({0, -shin, 0}, bent);
    Quaternion upper = pelvis * frame.rotations[hip];
    // The leg as it was, with its new knee, swings the shortest way onto the line to the ankle, so
    // the knee keeps pointing about where it did.
    upper = turnFromTo(rotated(now, upper), way) * upper;
    frame.rotations[hip] = QUAT_normalize(inverse(pelvis) * upper);
    frame.rotations[knee] = bent;
    frame.rotations[foot] = QUAT_normalize(inverse(upper * bent) * ankle.turn);
    return std::max(0.0f, wanted - longest);
}

ClipFrame mirrored(const Body& body, const ClipFrame& frame)
{
    const auto flip = [](Vector3 v) { return Vector3{-v.x, v.y, v.z}; };
    ClipFrame other = frame;
    other.rootX = -frame.rootX;
    other.heading = -frame.heading;
    other.pelvis = flip(frame.pelvis);
    other.ball = flip(frame.ball);
    for (int bone = 0; bone < kClipBones; ++bone)
    {
        const Quaternion q = frame.rotations[bone];
        // In a mirror across x the part about x stays and those about y and z change sign.
        other.rotations[body[bone].mirror] = {q.x, -q.y, -q.z, q.w};
    }
    return other;
}

ClipFrame blended(const ClipFrame& a, const ClipFrame& b, float share)
{
    // The root and heading stay those of a, whatever the share.
    ClipFrame frame = a;
    frame.pelvis = a.pelvis + (b.pelvis - a.pelvis) * share;
    frame.ball = a.ball + (b.ball - a.ball) * share;
    for (int bone = 0; bone < kClipBones; ++bone)
        frame.rotations[bone] = QUAT_blend(a.rotations[bone], b.rotations[bone], share);
    return frame;
}

} // namespace Motion
