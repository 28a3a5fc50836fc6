// Controllers: they have other channels play and change when or what. Their users fill the fields; children
// stay the users'.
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
    bool UpdateEvents(float from, float to, EventCallbacks callbacks) override;
};

// One child up to a time, another one from a later time on.
class SwitchController : public Controller
{
public:
    enum class Between
    {
        first,
        second,
        both, // the second over the first
    };
    Controller *first = nullptr, *second = nullptr;
    float firstOffset = 0, secondOffset = 0; // where their own times begin
    float start = 0, end = 0;
    Between between = Between::first;

    bool EvaluateMasked(float time, PoseSpan pose, const BoneMask* mask) override;
};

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
    int root = -1;      // with one, the second child's way goes on where the first one's led:
    Matrix44 alignment; // this follows its root

    bool EvaluateMasked(float time, PoseSpan pose, const BoneMask* mask) override;
};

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

// Rotations and translations of the first bones, from a to b.
void QVGLANIM_blendPoses(int count, float fraction, std::span<const QVGLAnim::BonePose> a,
                         std::span<const QVGLAnim::BonePose> b, QVGLAnim::PoseSpan out,
                         const QVGLAnim::BoneMask* mask = nullptr);
