// A player's body as 15 capsules on the bones of his pose, and the tests of those capsules against another
// player's and against the moving ball. Lengths are pitch units.
#pragma once

#include "anim/pose/bones.h"

#include <optional>
#include <string_view>

// A leg is divided higher up than the names suggest: the "thigh" ends at the hip joint, the "shin" at the
// knee and the "foot" at the ankle.
enum class BodyPart : std::uint8_t
{
    head,
    upperTorso,
    lowerTorso,
    leftUpperArm,
    leftForeArm,
    rightUpperArm,
    rightForeArm,
    leftThigh,
    leftShin,
    leftFoot,
    rightThigh,
    rightShin,
    rightFoot,
    rightToe,
    leftToe,
    count
};

struct BodyPartDef
{
    std::string_view name;
    float restitution; // the share of the ball's speed that a rebound keeps
    float reactSpeed;  // a faster ball makes the player flinch
    int boneA, boneB;  // the capsule's ends
    float radius;
};
const BodyPartDef& BODY_partDef(BodyPart part);
// Returns "Body Part" for a number that names none.
std::string_view BODY_partName(int index);

inline Vector3 BODY_bonePosition(const Animation::WorldBones& pose, int bone)
{
    return MAT4_transformpoint({}, pose[bone]);
}

// Returns the squared distance between the nearest points of the segments a0-a1 and b0-b1.
float BODY_segmentDistanceSq(Vector3 a0, Vector3 a1, Vector3 b0, Vector3 b1);
bool BODY_testPartPair(BodyPart a, BodyPart b, const Animation::WorldBones& poseA,
                       const Animation::WorldBones& poseB);
// Tells whether the attacker's lower legs or feet touch the victim's trunk or legs.
bool BODY_testBodyContact(const Animation::WorldBones& victim, const Animation::WorldBones& attacker);

struct PartHit
{
    BodyPart part;
    Vector3 centre; // of the ball at the contact
    Vector3 normal; // from the part towards the ball
    float along;    // where the capsule is met: 0 at boneA, 1 at boneB
};
// Moves a sphere in a straight line and returns the part that it meets first.
std::optional<PartHit> BODY_ballPartTest(const Animation::WorldBones& pose, Vector3 from, Vector3 to,
                                         float radius);
