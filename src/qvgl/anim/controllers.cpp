/*
 * Evaluates a tree of controllers from the root down: each one shifts or wraps the time, passes it
 * to its children and combines the poses they write. Where two poses are blended or one is
 * mirrored, the children write into local arrays, filled with the rest pose first because channels
 * leave out what they do not animate. A child's failure is returned to the caller.
 */
#include "qvgl/anim/controllers.h"

using namespace QVGLAnim;

void QVGLANIM_blendPoses(int count, float fraction, std::span<const BonePose> a, std::span<const BonePose> b,
                         PoseSpan out, const BoneMask* mask)
{
    // Scale, xFactor and weight are not written, so the output keeps its own.
    for (std::size_t i = 0; i < std::size_t(count); ++i)
        if (!mask || mask->test(i))
        {
            out[i].rotation = QUAT_blend(a[i].rotation, b[i].rotation, fraction);
            out[i].translation = a[i].translation + (b[i].translation - a[i].translation) * fraction;
        }
}

float LoopController::wrap(float time) const
{
    // The remainder keeps the sign of the distance. With start 0, end 30 and period 30, time 70 is
    // 40 past the end and wraps to 10, while -5 wraps to 25. The period must not be 0 once a time
    // leaves the range.
    const auto rest = [&](float distance)
    { return distance - float(QVGLANIM_roundTime(distance / period)) * period; };
    return time < start ? end + rest(time - start) : time > end ? start + rest(time - end) : time;
}

bool LoopController::EvaluateMasked(float time, PoseSpan pose, const BoneMask* mask)
{
    return child->EvaluateMasked(wrap(time), pose, mask);
}

std::optional<float> LoopController::SampleAngle(float time)
{
    return child->SampleAngle(wrap(time));
}

std::optional<float> LoopController::SampleAt(float time)
{
    return child->SampleAt(wrap(time));
}

bool LoopController::UpdateEvents(float from, float to, EventCallbacks callbacks)
{
    // Both times wrap separately. In a loop from 0 to 30, 28 to 32 becomes 28 to 2, and the
    // smaller second time tells the child that the animation has looped.
    return child->UpdateEvents(wrap(from), wrap(to), callbacks);
}

bool SwitchController::EvaluateMasked(float time, PoseSpan pose, const BoneMask* mask)
{
    // With start 10 and end 20, time 10 plays only the first child and time 20 only the second. In
    // between, the setting decides.
    const bool useFirst = time <= start || (time < end && between != Between::second);
    const bool useSecond = time > start && (time >= end || between != Between::first);
    bool done = true;
    if (useFirst)
        done = first->EvaluateMasked(time - firstOffset, pose, mask);
    if (useSecond)
        done = second->EvaluateMasked(time - secondOffset, pose, mask) && done;
    return done;
}

bool GroupController::EvaluateMasked(float time, PoseSpan pose, const BoneMask* mask)
{
    bool done = true;
    // The child is called before done is tested, so a failed child does not keep later ones from
    // playing.
    for (Controller* child : children)
        done = child->EvaluateMasked(time, pose, mask) && done;
    return done;
}

static void align(BonePose& bone, const Matrix44& by)
{
    // The scale takes part in the product, but only rotation and translation are stored back.
    const auto moved = MAT4_multiply(Matrix44::Compose(bone.scale, bone.rotation, bone.translation), by);
    const auto [rotation, translation] = moved.Decompose();
    bone.rotation = rotation;
    bone.translation = {translation.x, translation.y, translation.z};
}

bool CrossfadeController::EvaluateMasked(float time, PoseSpan pose, const BoneMask* mask)
{
    if (time <= start)
        return from->EvaluateMasked(time - fromOffset, pose, mask);
    const bool moves = root >= 0 && (!mask || mask->test(std::size_t(root)));
    if (time >= start + duration)
    {
        const bool done = to->EvaluateMasked(time - toOffset, pose, mask);
        if (done && moves)
            align(pose[root], alignment);
        return done;
    }

    // The arrays hold 256 bones, which is the largest skeleton that fits.
    std::array<BonePose, BoneMask().size()> a, b;
    skeleton->SetRestPose(a, mask);
    skeleton->SetRestPose(b, mask);
    // The caller's pose is still untouched here if a child fails.
    if (!from->EvaluateMasked(time - fromOffset, a, mask) || !to->EvaluateMasked(time - toOffset, b, mask))
        return false;
    if (moves)
        align(b[root], alignment);
    // Both early exits are past, so the duration is positive and the fraction lies between 0 and
    // 1. Start 10, duration 8 and time 12 give 0.25.
    const float fraction = (time - start) / duration;
    for (std::size_t i = 0; i < skeleton->boneCount; ++i)
        if (!mask || mask->test(i))
            pose[i].rotation = QUAT_blend(a[i].rotation, b[i].rotation, fraction);
    // A root of -1 selects bone 0 here, so its translation still blends, only without alignment.
    const std::size_t moving = std::size_t(std::max(root, 0)); // the only bone that may leave its place
    if (!mask || mask->test(moving))
        pose[moving].translation =
            a[moving].translation + (b[moving].translation - a[moving].translation) * fraction;
    return true;
}

bool MirrorController::EvaluateMasked(float time, PoseSpan pose, const BoneMask* mask)
{
    if (!enabled)
        return child->EvaluateMasked(time, pose, mask);
    std::array<BonePose, BoneMask().size()> seen;
    // No mask is given, so bones that the child skips also hold rest values when MirrorPose reads
    // the array.
    skeleton->SetRestPose(seen);
    const bool done = child->EvaluateMasked(time, seen, mask);
    if (done)
        skeleton->MirrorPose(seen, pose, keepFacing, mask);
    return done;
}
