// A skeleton is an object in a loaded object file. It turns a pose into world matrices, which attach things
// to bones, and into skinning matrices, which deform a model.
#pragma once

#include "qvgl/anim/bone_pose.h"
#include "system/matrix.h"
#include "system/ref.h"

#include <span>

struct SkeletonBone
{
    Vector3 scale;
    std::int32_t parent; // always an earlier bone; -1 for a root
    Quaternion rotation; // of the rest pose, relative to the parent
    Vector3 translation;
    std::int32_t mirror; // the same bone of the other side, or itself
    Matrix44 bind;       // the inverse bind pose: from model space to the bone's space
};
static_assert(sizeof(SkeletonBone) == 112);

struct Skeleton
{
    using Mask = const QVGLAnim::BoneMask*;

    std::uint32_t unused[2];
    std::uint32_t boneCount; // may be lowered temporarily to pose only the first bones
    Ref<float> xFactors;     // BonePose::xFactor for each bone, or null

    std::span<const SkeletonBone> bones() const
    {
        return {reinterpret_cast<const SkeletonBone*>(this + 1), boneCount};
    }

    void SetRestPose(QVGLAnim::PoseSpan pose, Mask mask = nullptr) const;
    // Writes each bone's transform to model space, for row vectors.
    void BuildWorldMatrices(std::span<const QVGLAnim::BonePose> pose, std::span<Matrix44> world,
                            Mask mask = nullptr) const;
    // Writes the matrices from the rest pose to the posed model, transposed for the vertex shader.
    void BuildSkinMatrices(std::span<const Matrix44> world, std::span<Matrix44> skin,
                           Mask mask = nullptr) const;
    // Does both steps. Bones outside the mask are left with their world matrix.
    void BuildSkinMatricesFromPose(std::span<const QVGLAnim::BonePose> pose, std::span<Matrix44> skin,
                                   Mask mask = nullptr) const;

    // Exchanges left and right; source and destination may be the same array. The reflection reverses z, so
    // the root is then turned by half a turn, unless keepFacing asks to keep the reflected facing.
    void MirrorPose(std::span<const QVGLAnim::BonePose> source, QVGLAnim::PoseSpan destination,
                    bool keepFacing, Mask mask = nullptr) const;

    // Returns a mask with this bone and, if wanted, all bones below it.
    QVGLAnim::BoneMask MarkBone(int bone, bool withDescendants) const;
};
static_assert(sizeof(Skeleton) == 16);
