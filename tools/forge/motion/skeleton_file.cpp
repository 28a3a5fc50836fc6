// Makes data/cmn/be/qvglanim.big, which the game links when it starts.

#include "forge/motion/skeleton_file.h"

#include "file/archive.h"
#include "forge/motion/faces_and_hands.h"
#include "forge/object/object_writer.h"
#include "qvgl/anim/skeleton.h"

namespace Motion
{

// Adds the head and then the bones. The loop reads world[bone.parent] as it goes, so the body must
// list parents before their children.
void addSkeleton(Forge::ObjectWriter& file, const Body& body)
{
    std::array<SkeletonBone, kBones> bones{};
    std::array<Matrix44, kBones> world;
    for (std::size_t i = 0; i < bones.size(); ++i)
    {
        const bool isRoot = body[i].parent < 0;
        const Vector3 joint = body[i].joint * kUnitsPerMetre;
        SkeletonBone& bone = bones[i];
        bone.scale = {1, 1, 1};
        bone.parent = body[i].parent;
        bone.mirror = body[i].mirror;
        bone.rotation = isRoot ? kPelvisAtRest : Quaternion();
        // Above the root nothing is turned, so its joint keeps the body's axes. Its resting
        // rotation then turns all that hangs from it, which is why the other joints are converted
        // to bone axes.
        bone.translation = isRoot ? joint : toBone(joint);
        world[i] = Matrix44::Compose(bone.scale, bone.rotation, bone.translation);
        if (!isRoot)
            world[i].Multiply(world[bone.parent]);
        // Inverted, the bone's placement in the whole body takes points from there into the bone's
        // own space.
        bone.bind = world[i];
        bone.bind.Invert();
    }
    Skeleton head{};
    head.boneCount = kBones;
    file.name("Skeleton", "skeleton", file.add(head));
    file.add(std::span(std::as_const(bones)));
}

std::vector<std::byte> encodeSkeleton(const Body& body)
{
    Forge::ObjectWriter file;
    addSkeleton(file, body);
    return file.write();
}

static void buildSkeleton(const Forge::Place& place)
{
    constexpr std::string_view kShapes = "content/motion/faces_and_hands.txt";
    const Body body = readBody(place);
    // Both members are made from the same body, so faces and hands go with the skeleton beside
    // them.
    const std::vector<ArchiveSource> members = {
        {"!skel.o", encodeSkeleton(body)},
        {"!qvgl", encodeFacesAndHands(body, place.readText(kShapes), kShapes)}};
    place.write("data/cmn/be/qvglanim.big", BIG_build(members));
}

static const Forge::Format kSkeleton = {
    .name = "skeleton",
    .summary = "the players' skeleton, faces and hands",
    .sources = {"content/motion/skeleton.txt", "content/motion/faces_and_hands.txt"},
    .build = buildSkeleton,
    .command = nullptr,
};
// Has to stay below kSkeleton, as statics of one file are initialised in the order of their
// definitions.
static const Forge::Registration kSkeletonRegistration(kSkeleton);

} // namespace Motion
