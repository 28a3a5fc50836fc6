// Controllers change the timing of other channels or combine their poses. The user fills the public fields
// and keeps the children alive.
#pragma once

#include "qvgl/anim/channel.h"
#include "qvgl/anim/skeleton.h"

namespace QVGLAnim
{

// Repeats a range of the child's times.
class LoopController : public Controller
{
public:
    float start = 0, end = 0, period = 0;
    Controller* child = nullptr;

    float wrap(float time) const;
    bool EvaluateMasked(float time, PoseSpan pose, const BoneMask* mask) override;
    std::optional<float> SampleAngle(float time) override;
    std::optional<float> SampleAt(float time) override;
    bool UpdateEvents(float from, float to, EventCallbacks callbacks) override;
};

// Plays the first child up to `start` and the second one from `end` on.
class SwitchController : public Controller
{
public:
    enum class Between
    {
        first,
        second,
        both, // the second overwrites what it animates
    };
    Controller *first = nullptr, *second = nullptr;
    float firstOffset = 0, secondOffset = 0; // the times at which the children's time 0 falls
    float start = 0, end = 0;
    Between between = Between::first;

    bool EvaluateMasked(float time, PoseSpan pose, const BoneMask* mask) override;
};

// Plays all children into the same pose, in their order.
class GroupController : public Controller
{
public:
    std::span<Controller* const> children;

    bool EvaluateMasked(float time, PoseSpan pose, const BoneMask* mask) override;
};

// Fades from one child to another.
class CrossfadeController : public Controller
{
public:
    const Skeleton* skeleton = nullptr;
    Controller *from = nullptr, *to = nullptr;
    float fromOffset = 0, toOffset = 0;
    float start = 0, duration = 0;
    // The second child's root bone is multiplied by the alignment, so that it continues from where the first
    // child ended. A root of -1 turns this off.
    int root = -1;
    Matrix44 alignment;

    bool EvaluateMasked(float time, PoseSpan pose, const BoneMask* mask) override;
};

// Plays the child with left and right exchanged.
class MirrorController : public Controller
{
public:
    Controller* child = nullptr;
    const Skeleton* skeleton = nullptr;
    bool enabled = true;
    bool keepFacing = false; // see Skeleton::MirrorPose

    bool EvaluateMasked(float time, PoseSpan pose, const BoneMask* mask) override;
};

} // namespace QVGLAnim

// Blends the rotations and translations of the first `count` bones: a at fraction 0, b at 1.
void QVGLANIM_blendPoses(int count, float fraction, std::span<const QVGLAnim::BonePose> a,
                         std::span<const QVGLAnim::BonePose> b, QVGLAnim::PoseSpan out,
                         const QVGLAnim::BoneMask* mask = nullptr);
