/*
 * Turns poses into matrices and mirrored poses, and checks each skeleton when its object file is
 * loaded. BuildWorldMatrices chains every chosen bone to its parent, and BuildSkinMatrices
 * combines the result with the bind matrices. All of this walks the bones once in index order,
 * which works because faultOf refuses a file in which a bone comes before its parent. MirrorPose
 * likewise relies on the mirror partners that faultOf has checked.
 */
#include "qvgl/anim/skeleton.h"

#include "qvgl/object/loader.h"
#include "qvgl/object/symbols.h"

using QVGLAnim::BoneMask;
using QVGLAnim::BonePose;
using QVGLAnim::mirrored;
using QVGLAnim::PoseSpan;

static bool chosen(const BoneMask* mask, std::size_t bone)
{
    return !mask || mask->test(bone);
}

// The bone in its parent.
static Matrix44 place(const BonePose& bone)
{
    Matrix44 matrix = Matrix44::Compose(bone.scale, bone.rotation, bone.translation);
    // Column 0 is the x result for row vectors, so the factor acts after the rotation. Row 3 is
    // left out because it holds the translation: with factor -1, no rotation and a translation of
    // 5, x = 1 lands at -1 + 5 = 4.
    for (int row = 0; row < 3; ++row)
        matrix[row][0] *= bone.xFactor;
    return matrix;
}

void Skeleton::SetRestPose(PoseSpan pose, Mask mask) const
{
    const auto all = bones();
    for (std::size_t i = 0; i < all.size(); ++i)
        if (chosen(mask, i))
            pose[i] = {all[i].scale, xFactors ? xFactors[i] : 1, all[i].rotation, all[i].translation, 1};
}

void Skeleton::BuildWorldMatrices(std::span<const BonePose> pose, std::span<Matrix44> world, Mask mask) const
{
    const auto all = bones();
    for (std::size_t i = 0; i < all.size(); ++i)
        if (chosen(mask, i))
        {
            const Matrix44 local = place(pose[i]);
            // The parent's matrix is read from `world` even if the mask leaves the parent out. The
            // caller must then have filled that entry before.
            world[i] = all[i].parent < 0 ? local : MAT4_multiply(local, world[all[i].parent]);
        }
}

void Skeleton::BuildSkinMatrices(std::span<const Matrix44> world, std::span<Matrix44> skin, Mask mask) const
{
    const auto all = bones();
    // Entry i is read before it is written and no other entry is touched, so `world` and `skin`
    // may be the same array.
    for (std::size_t i = 0; i < all.size(); ++i)
        if (chosen(mask, i))
            skin[i] = MAT4_transpose(MAT4_multiply(all[i].bind, world[i]));
}

void Skeleton::BuildSkinMatricesFromPose(std::span<const BonePose> pose, std::span<Matrix44> skin,
                                         Mask mask) const
{
    // Runs without the mask, since a chosen bone needs the matrices of all its ancestors, chosen
    // or not.
    BuildWorldMatrices(pose, skin);
    BuildSkinMatrices(skin, skin, mask);
}

void Skeleton::MirrorPose(std::span<const BonePose> source, PoseSpan destination, bool keepFacing,
                          Mask mask) const
{
    const auto all = bones();
    const bool inPlace = source.data() == destination.data();
    for (std::size_t i = 0; i < all.size(); ++i)
    {
        const std::size_t partner = std::size_t(all[i].mirror);
        // In place, one visit writes both bones of a pair, and a second would undo the exchange.
        // If 3 and 4 are partners, bone 3 does the work and bone 4 is skipped, unless the mask
        // leaves 3 out.
        if (!chosen(mask, i) || (inPlace && partner < i && chosen(mask, partner)))
            continue;
        // Copies, because in place the writes below overwrite both sources.
        const BonePose bone = source[i], other = source[partner];
        destination[partner].rotation = mirrored(bone.rotation);
        destination[partner].translation = mirrored(bone.translation);
        if (inPlace)
        {
            destination[i].rotation = mirrored(other.rotation);
            destination[i].translation = mirrored(other.translation);
        }
        else
            destination[partner].scale = bone.scale;
    }
    if (keepFacing)
        return;
    BonePose& root = destination[0];
    root.rotation = QVGLAnim::turnedRound(root.rotation);
    // Half a turn about the y axis: (1, 2, 3) becomes (-1, 2, -3).
    root.translation.x = -root.translation.x;
    root.translation.z = -root.translation.z;
}

BoneMask Skeleton::MarkBone(int bone, bool withDescendants) const
{
    BoneMask mask;
    mask.set(std::size_t(bone));
    const auto all = bones();
    // One pass finds all descendants, as a parent is marked before its children are reached. With
    // parents -1, 0, 1, 0 and bone 1 given, bone 2 is marked and bone 3 is not.
    for (std::size_t i = std::size_t(bone) + 1; withDescendants && i < all.size(); ++i)
        if (all[i].parent >= 0 && mask.test(std::size_t(all[i].parent)))
            mask.set(i);
    return mask;
}

static std::string_view faultOf(const Skeleton& skeleton, const DynamicLoader& file)
{
    // Must come first, since the later tests read the bones. A mask has one bit for each bone,
    // which limits their number.
    if (skeleton.boneCount == 0 || skeleton.boneCount > BoneMask().size() ||
        !file.holds(skeleton.bones().data(), skeleton.boneCount))
        return "has a skeleton that does not end";
    if (skeleton.xFactors && !file.holds(skeleton.xFactors.get(), skeleton.boneCount))
        return "has a skeleton without its factors";
    const int count = int(skeleton.boneCount);
    for (int i = 0; i < count; ++i)
    {
        const SkeletonBone& bone = skeleton.bones()[i];
        // Bone 0 can only pass with parent -1, so the first bone is always a root.
        if (bone.parent < -1 || bone.parent >= i)
            return "has a bone before its parent";
        // The range is tested before the partner is looked up. Partners must name each other; a
        // bone on the centre line names itself.
        if (bone.mirror < 0 || bone.mirror >= count || skeleton.bones()[bone.mirror].mirror != i)
            return "has a bone without its mirror partner";
    }
    return {};
}

static void prepare(void* object, DynamicLoader& file, std::string_view)
{
    const auto* skeleton = static_cast<const Skeleton*>(object);
    const auto fault = file.holds(skeleton) ? faultOf(*skeleton, file) : "has a skeleton that does not end";
    if (!fault.empty())
        file.refuse(fault);
}

static const QVGL::SymbolEntry<QVGL::LoadableType> kSkeleton(QVGL::gLoadableTypes, "Skeleton",
                                                             {prepare, nullptr});
