// The skeleton that all players share, and the bank of their faces and hands. Both stay loaded while the
// program runs.
#pragma once

#include "anim/pose/bones.h"
#include "qvgl/anim/bank.h"
#include "qvgl/anim/skeleton.h"
#include "qvgl/object/loader.h"

#include <array>
#include <optional>

namespace Animation
{

// The parent and the mirror partner of each bone of the body.
inline constexpr std::array<std::int8_t, kClipBones> kBoneParents = {
    -1, 0, 1, 2, 3, 4, 3, 6, 7, 8, 9, 10, 3, 12, 13, 14, 15, 16, 0, 18, 19, 20, 0, 22, 23, 24};
inline constexpr std::array<std::int8_t, kClipBones> kBonePartners = {
    0, 1, 2, 3, 4, 5, 12, 13, 14, 15, 16, 17, 6, 7, 8, 9, 10, 11, 22, 23, 24, 25, 18, 19, 20, 21};

struct MOQvglAnim
{
    explicit MOQvglAnim(std::span<const std::byte> archive);

    // An object file out of the archive.
    struct Member
    {
        Member(std::span<const std::byte> archive, std::string_view name);
        ~Member();
        std::span<std::byte> image;
        std::optional<DynamicLoader> file;
    };
    Member skeletonMember, bankMember;
    const Skeleton* skeleton; // null when the file is damaged or missing
    const AnimationBank* bank;
    QVGLAnim::BoneMask face, hand; // hand clips animate this hand; the other is its mirror image
};

// Loads both from the bytes of data/cmn/be/qvglanim.big; once that has succeeded, later calls change nothing.
// Returns null, with a message, when the archive cannot be used.
const MOQvglAnim* ANIM_loadMatchSkeleton(std::span<const std::byte> archive);
void ANIM_releaseMatchSkeleton();

} // namespace Animation
