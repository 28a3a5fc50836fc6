/*
 * Models the body as capsules between pairs of pose bones and answers two questions: do two posed
 * bodies touch, and which part does a moving ball meet first. Body contact compares the distance
 * between two capsules' axes with the sum of their radii. The ball test shrinks the ball to a
 * point, grows each capsule by the ball's radius and solves for the earliest time of entry, as a
 * share of the motion from 0 to 1. Nothing here keeps state; the results depend on the poses and
 * the constant table.
 */
#include "match/body/body_parts.h"

namespace
{

constexpr float kBodyHeight = 96;

// Rows must stand in the order of BodyPart, which indexes them; note that the right toe comes
// before the left. Both toe rows end at the bone where their foot row ends, so `along` runs from
// the toe's free end towards the foot.
constexpr std::array<BodyPartDef, std::size_t(BodyPart::count)> kBodyPartDefs = {{
    {"Head", 0.6f, 18, 5, 4, 0.066f * kBodyHeight},
    {"Upper Torso", 0.15f, 20, 4, 2, 0.108f * kBodyHeight},
    {"Lower Torso", 0.15f, 20, 2, 1, 0.108f * kBodyHeight},
    {"Left Upper Arm", 0.15f, 25, 7, 9, 0.042f * kBodyHeight},
    {"Left Fore Arm", 0.15f, 30, 9, 11, 0.036f * kBodyHeight},
    {"Right Upper Arm", 0.15f, 25, 13, 15, 0.042f * kBodyHeight},
    {"Right Fore Arm", 0.15f, 30, 15, 17, 0.036f * kBodyHeight},
    {"Left Thigh", 0.3f, 30, 1, 18, 0.066f * kBodyHeight},
    {"Left Shin", 0.5f, 99, 18, 19, 0.054f * kBodyHeight},
    {"Left Foot", 0.4f, 99, 19, 20, 0.054f * kBodyHeight},
    {"Right Thigh", 0.3f, 30, 1, 22, 0.066f * kBodyHeight},
    {"Right Shin", 0.6f, 99, 22, 23, 0.054f * kBodyHeight},
    {"Right Foot", 0.4f, 99, 23, 24, 0.054f * kBodyHeight},
    {"Right Toe", 0.4f, 99, 25, 24, 0.042f * kBodyHeight},
    {"Left Toe", 0.4f, 99, 21, 20, 0.042f * kBodyHeight},
}};

constexpr float kShortestSquared = 1e-6f; // a shorter segment counts as a point

// Returns where on the segment from `start` along `axis` the point nearest to `point` lies, from 0 to 1.
float nearestOnSegment(Vector3 point, Vector3 start, Vector3 axis)
{
    const float lengthSq = VEC3_dot(axis, axis);
    // The projection is clamped to the segment's ends, and a segment without length gives 0
    // instead of a division by zero.
    return lengthSq < kShortestSquared ? 0 : std::clamp(VEC3_dot(point - start, axis) / lengthSq, 0.0f, 1.0f);
}

// Returns the share of the motion after which a point that starts at `offset` from the origin first comes
// within the radius of it.
std::optional<float> entryTime(Vector3 offset, Vector3 motion, float radius)
{
    // Solves |offset + t * motion| = radius, which is a*t*t + 2*b*t + c = 0. For offset 10, motion
    // -8 and radius 6 on one axis, a = 64, b = -80 and c = 64, so t = (80 - 48) / 64 = 0.5, where
    // the point is 6 away.
    const float a = VEC3_dot(motion, motion), b = VEC3_dot(offset, motion);
    const float c = VEC3_dot(offset, offset) - radius * radius;
    // A point that starts inside has already entered.
    if (c <= 0)
        return 0.0f;
    const float discriminant = b * b - a * c;
    // A point that moves away cannot enter. A motion of zero gives b = 0 and leaves here too,
    // before the division by a.
    if (b >= 0 || discriminant < 0)
        return {};
    const float time = (-b - std::sqrt(discriminant)) / a;
    return time <= 1 ? std::optional(time) : std::nullopt;
}

// The same for a capsule from the origin along `axis`: the earliest of its cylinder and its two end caps.
std::optional<float> capsuleEntryTime(Vector3 offset, Vector3 motion, Vector3 axis, float radius)
{
    if (const float lengthSq = VEC3_dot(axis, axis); lengthSq >= kShortestSquared)
    {
        // Removing the part along the axis reduces the endless cylinder to a circle test.
        const auto across = [&](Vector3 v) { return v - axis * (VEC3_dot(v, axis) / lengthSq); };
        const std::optional<float> time = entryTime(across(offset), across(motion), radius);
        // Both end caps lie within the endless cylinder, so a path that misses it misses them as
        // well.
        if (!time)
            return {};
        // `along` is scaled by the squared length, hence the range 0 to lengthSq. An entry beyond
        // either end does not count, and the caps decide.
        if (const float along = VEC3_dot(offset + motion * *time, axis); along >= 0 && along <= lengthSq)
            return time;
    }
    const std::optional<float> first = entryTime(offset, motion, radius);
    const std::optional<float> second = entryTime(offset - axis, motion, radius);
    return first && (!second || *first <= *second) ? first : second;
}

} // namespace

// The index is not checked, so `part` must be below BodyPart::count; BODY_partName checks before
// it calls.
const BodyPartDef& BODY_partDef(BodyPart part)
{
    return kBodyPartDefs[std::size_t(part)];
}

std::string_view BODY_partName(int index)
{
    return index >= 0 && index < int(BodyPart::count) ? BODY_partDef(BodyPart(index)).name : "Body Part";
}

float BODY_segmentDistanceSq(Vector3 a0, Vector3 a1, Vector3 b0, Vector3 b1)
{
    const Vector3 u = a1 - a0, v = b1 - b0, w = a0 - b0;
    const float uv = VEC3_dot(u, v), vv = VEC3_dot(v, v);
    // Near zero when the axes are parallel or one has no length; s = 0 then serves as the start.
    // With A from 0 to 10 and B from 4 to 14, 3 apart, a0 leads to B's start, which leads back to
    // 4 on A: squared distance 9.
    const float determinant = VEC3_dot(u, u) * vv - uv * uv;
    // Start from the nearest point of the two lines, then clamp to each segment in turn.
    const float s = determinant < kShortestSquared
                        ? 0
                        : std::clamp((uv * VEC3_dot(v, w) - vv * VEC3_dot(u, w)) / determinant, 0.0f, 1.0f);
    const Vector3 onB = b0 + v * nearestOnSegment(a0 + u * s, b0, v);
    const Vector3 gap = a0 + u * nearestOnSegment(onB, a0, u) - onB;
    return VEC3_dot(gap, gap);
}

bool BODY_testPartPair(BodyPart a, BodyPart b, const Animation::WorldBones& poseA,
                       const Animation::WorldBones& poseB)
{
    const BodyPartDef &first = BODY_partDef(a), &second = BODY_partDef(b);
    // Squares are compared, which saves the root; capsules that just touch count as contact.
    const float reach = first.radius + second.radius;
    return BODY_segmentDistanceSq(BODY_bonePosition(poseA, first.boneA),
                                  BODY_bonePosition(poseA, first.boneB),
                                  BODY_bonePosition(poseB, second.boneA),
                                  BODY_bonePosition(poseB, second.boneB)) <= reach * reach;
}

bool BODY_testBodyContact(const Animation::WorldBones& victim, const Animation::WorldBones& attacker)
{
    using enum BodyPart;
    // The victim's head and arms are not tested. The roles differ, so swapping the two poses can
    // change the answer.
    for (const BodyPart part : {upperTorso, lowerTorso, leftThigh, leftShin, leftFoot, rightThigh, rightShin,
                                rightFoot, rightToe, leftToe})
        for (const BodyPart foot : {rightFoot, leftFoot, rightToe, leftToe})
            if (BODY_testPartPair(part, foot, victim, attacker))
                return true;
    return false;
}

std::optional<PartHit> BODY_ballPartTest(const Animation::WorldBones& pose, Vector3 from, Vector3 to,
                                         float radius)
{
    const Vector3 motion = to - from;
    std::optional<PartHit> hit;
    // Above any entry time, which is at most 1, so the first hit is accepted.
    float earliest = 2;
    for (std::size_t index = 0; index < kBodyPartDefs.size(); index++)
    {
        const BodyPartDef& part = kBodyPartDefs[index];
        const Vector3 start = BODY_bonePosition(pose, part.boneA);
        const Vector3 axis = BODY_bonePosition(pose, part.boneB) - start;
        const std::optional<float> time = capsuleEntryTime(from - start, motion, axis, part.radius + radius);
        // On equal times the earlier row wins, as when the ball already overlaps several parts and
        // each gives 0.
        if (!time || *time >= earliest)
            continue;
        earliest = *time;
        const Vector3 centre = from + motion * *time;
        const float along = nearestOnSegment(centre, start, axis);
        const Vector3 away = centre - (start + axis * along);
        // A centre on the axis has no direction away from it, and normalizing would divide by
        // zero; the normal then points up.
        const bool onAxis = VEC3_dot(away, away) < kShortestSquared;
        hit = {BodyPart(index), centre, onAxis ? Vector3{0, 1, 0} : VEC3_normalize(away), along};
    }
    return hit;
}
