// Makes data/cmn/be/qvglanim.big, which the game links when it starts.

#include "forge/motion/skeleton_file.h"

#include "file/archive.h"
#include "forge/motion/lines.h"
#include "forge/object/object_writer.h"
#include "qvgl/anim/bank.h"
#include "qvgl/anim/skeleton.h"

namespace Motion
{

std::vector<std::byte> encodeSkeleton(const Body& body)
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
        bone.translation = isRoot ? joint : toBone(joint);
        world[i] = Matrix44::Compose(bone.scale, bone.rotation, bone.translation);
        if (!isRoot)
            world[i].Multiply(world[std::size_t(bone.parent)]);
        bone.bind = world[i];
        bone.bind.Invert();
    }
    Forge::ObjectWriter file;
    Skeleton head{};
    head.boneCount = kBones;
    file.name("Skeleton", "skeleton", file.add(head));
    file.add(std::span(std::as_const(bones)));
    return file.write();
}

namespace
{

// The bones that a clip turns.
using Shape = std::map<int, Quaternion>;

} // namespace

static std::map<std::string, Shape> readShapes(const Body& body, std::string_view text, std::string_view file)
{
    std::map<std::string, Shape> shapes;
    Lines lines(text, file);
    while (lines.next())
    {
        const std::string clip = lines.word(), name = lines.word();
        const int bone = findBone(body, name);
        if (bone < 0)
            lines.fail("no bone is called " + name);
        Quaternion turn;
        for (const Vector3 axis : {Vector3{1, 0, 0}, Vector3{0, 1, 0}, Vector3{0, 0, 1}})
            turn = QUAT_rotation(axis, lines.number() / 360) * turn;
        shapes[clip][bone] = toBone(turn);
    }
    return shapes;
}

// A pose track of one frame.
static std::vector<std::uint32_t> encodeShape(const Shape& shape)
{
    std::vector<std::uint32_t> program, row;
    for (int bone = 0; bone <= shape.rbegin()->first; ++bone)
    {
        const auto at = shape.find(bone);
        program.push_back(at != shape.end());
        if (at == shape.end())
            continue;
        program.push_back(0); // a rotation
        const auto words = std::bit_cast<std::array<std::uint32_t, 4>>(at->second);
        row.insert(row.end(), words.begin(), words.end());
    }
    std::vector<std::uint32_t> record = {0, std::uint32_t(program.size()), std::uint32_t(row.size()), 1};
    for (const auto& part : {program, program, row})
        record.insert(record.end(), part.begin(), part.end());
    return record;
}

std::vector<std::byte> encodeFacesAndHands(const Body& body, std::string_view text, std::string_view file)
{
    const std::map<std::string, Shape> shapes = readShapes(body, text, file);
    Forge::ObjectWriter object;
    const std::vector<std::uint32_t> nothing(shapes.size());
    const auto records = object.add(std::span(nothing)), names = object.add(std::span(nothing));
    std::uint32_t reference = 0;
    for (const auto& [name, shape] : shapes)
    {
        const std::vector<std::uint32_t> record = encodeShape(shape);
        object.refer(records + reference, object.add(std::span(record)));
        object.refer(names + reference, object.addText(name));
        reference += 4;
    }
    AnimationBank bank{};
    bank.recordCount = std::uint32_t(shapes.size());
    const auto at = object.add(bank);
    object.refer(at + offsetof(AnimationBank, records), records);
    object.refer(at + offsetof(AnimationBank, names), names);
    object.name("AnimationBank", "bank", at);
    return object.write();
}

static void build(const Forge::Place& place)
{
    constexpr std::string_view kShapes = "content/motion/faces_and_hands.txt";
    const Body body = readBody(place);
    const std::vector<ArchiveSource> members = {
        {"!skel.o", encodeSkeleton(body)},
        {"!qvgl", encodeFacesAndHands(body, place.readText(kShapes), kShapes)}};
    place.write("data/cmn/be/qvglanim.big", BIG_build(members));
}

static const Forge::Format kFormat = {
    .name = "skeleton",
    .summary = "the players' skeleton, faces and hands",
    .sources = {"content/motion/skeleton.txt", "content/motion/faces_and_hands.txt"},
    .build = build,
    .command = nullptr,
};
static const Forge::Registration kRegistered(kFormat);

} // namespace Motion
