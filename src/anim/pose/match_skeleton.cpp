/*
 * Takes the skeleton and the bank of face and hand clips out of an archive and keeps them in one
 * static object until it is released. Each member is copied into memory of its own and loaded
 * there, and then its object is looked up by type and name. The object is kept only if both
 * lookups succeed and the skeleton has the expected body.
 */
#include "anim/pose/match_skeleton.h"

#include "file/archive.h"
#include "system/memory.h"
#include "system/print.h"
#include "system/shutdown.h"

namespace Animation
{

static std::unique_ptr<MOQvglAnim> s_match;

MOQvglAnim::Member::Member(std::span<const std::byte> archive, std::string_view name)
{
    const std::span<const std::byte> data = BIG_getdata(archive, name);
    void* memory = data.empty() ? nullptr : MEM_alloc("Animation::MOQvglAnim", data.size());
    if (!memory)
        return;
    image = {static_cast<std::byte*>(memory), data.size()};
    // The loader gets a writable copy that lives as long as this member, whatever becomes of the
    // archive.
    std::ranges::copy(data, image.begin());
    file.emplace(image, name);
}

MOQvglAnim::Member::~Member()
{
    // The loader goes first, because it works on the image that is freed next.
    file.reset();
    MEM_free(image.data());
}

template<class Object>
static const Object* find(const MOQvglAnim::Member& member, std::string_view type, std::string_view name)
{
    return member.file ? static_cast<const Object*>(member.file->GetAddr(type, name)) : nullptr;
}

static QVGLAnim::BoneMask bonesBelow(const Skeleton* skeleton, int first, int last)
{
    QVGLAnim::BoneMask all;
    for (int bone = first; skeleton && bone <= last; ++bone)
        all |= skeleton->MarkBone(bone, true);
    return all;
}

// Poses are mirrored and placed with the tables in the header, so a skeleton that disagrees with
// them is refused. Bones beyond the body are checked only by their total number.
static bool isPlayers(const Skeleton& skeleton)
{
    const auto bones = skeleton.bones();
    bool alike = bones.size() == kPoseBones;
    for (std::size_t i = 0; alike && i < kClipBones; ++i)
        alike = bones[i].parent == kBoneParents[i] && bones[i].mirror == kBonePartners[i];
    return alike;
}

MOQvglAnim::MOQvglAnim(std::span<const std::byte> archive)
    : skeletonMember(archive, "!skel.o"), bankMember(archive, "!qvgl"),
      skeleton(find<Skeleton>(skeletonMember, "Skeleton", "skeleton")),
      bank(find<AnimationBank>(bankMember, "AnimationBank", "bank"))
{
    // Must come before the masks, which stay without marked bones when there is no skeleton.
    if (skeleton && !isPlayers(*skeleton))
        skeleton = nullptr;
    face = bonesBelow(skeleton, 26, 40);
    hand = bonesBelow(skeleton, 41, 45);
}

const MOQvglAnim* ANIM_loadMatchSkeleton(std::span<const std::byte> archive)
{
    if (s_match)
        return s_match.get();
    auto match = std::make_unique<MOQvglAnim>(archive);
    if (!match->skeleton || !match->bank)
    {
        PRINT_message("ANIM_loadMatchSkeleton - data/cmn/be/qvglanim.big has no %s for the players\n",
                      match->skeleton ? "faces and hands" : "skeleton");
        return nullptr;
    }
    // Kept only on success, so a later call can try again after a failure.
    s_match = std::move(match);
    SHUTDOWN_add(ANIM_releaseMatchSkeleton);
    return s_match.get();
}

void ANIM_releaseMatchSkeleton()
{
    s_match.reset();
}

} // namespace Animation
