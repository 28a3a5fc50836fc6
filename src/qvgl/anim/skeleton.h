// Skeletons: objects of loaded files. They turn a pose into the matrices that place things on bones and that
// move a model's skin.
#pragma once

#include "qvgl/anim/bone_pose.h"
#include "system/matrix.h"
#include "system/ref.h"

#include <span>

struct SkeletonBone
{
    Vector3 scale;
    std::int32_t parent; // always an earlier bone; -1 for a root
    Quaternion rotation; // at rest, in the parent
    Vector3 translation;
    std::int32_t mirror; // the same bone of the other side, or itself
    Matrix44 bind;       // from the model to the bone at rest
};
static_assert(sizeof(SkeletonBone) == 112);

struct Skeleton
{
    using Mask = const QVGLAnim::BoneMask*;

    std::uint32_t unused[2];
    std::uint32_t boneCount; // may be lowered for a while: the first bones then stand for all
    Ref<float> xFactors;     // one a bone, or none

    std::span<const SkeletonBone> bones() const
    {
        return {reinterpret_cast<const SkeletonBone*>(this + 1), boneCount};
    }

    void SetRestPose(QVGLAnim::PoseSpan pose, Mask mask = nullptr) const;
    // Each bone in the pose's own space, for row vectors.
    void BuildWorldMatrices(std::span<const QVGLAnim::BonePose> pose, std::span<Matrix44> world,
                            Mask mask = nullptr) const;
    // What a vertex shader wants: from the model at rest to the posed one, transposed.
    void BuildSkinMatrices(std::span<const Matrix44> world, std::span<Matrix44> skin,
                           Mask mask = nullptr) const;
    // Both in one; bones that the mask leaves out keep their world matrix.
    void BuildSkinMatricesFromPose(std::span<const QVGLAnim::BonePose> pose, std::span<Matrix44> skin,
                                   Mask mask = nullptr) const;

    // Left becomes right. The two poses may be one. What looked along +z still does, unless keepFacing is
    // set: then it looks back.
    void MirrorPose(std::span<const QVGLAnim::BonePose> source, QVGLAnim::PoseSpan destination,
                    bool keepFacing, Mask mask = nullptr) const;

    QVGLAnim::BoneMask MarkBone(int bone, bool withDescendants) const;
};
static_assert(sizeof(Skeleton) == 16);
