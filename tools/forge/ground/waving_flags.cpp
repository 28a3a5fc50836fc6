// The two flags that supporters wave: a pole and a cloth on 14 bones, with a clip in which it flutters.

#include "forge/channels/channels.h"
#include "forge/ground/equipment.h"
#include "forge/model/surfaces.h"
#include "qvgl/anim/skeleton.h"
#include "system/angle.h"
#include "system/pack.h"

namespace Forge::Ground
{

namespace
{

constexpr int kFlagBones = 14; // the pole, and thirteen in a row along the cloth
constexpr int kClipFrames = 64;

struct FlagSize
{
    float pole, length, height; // metres; the pole is held 1 m above the feet
};
constexpr float kHand = 1;

// The cloth runs along this direction, so that it shows from the side of the pitch and from behind the goals.
const Vector3 kAlong = VEC3_normalize({0.45f, 0, 1});

Vector3 jointAt(const FlagSize& size, int bone)
{
    if (bone == 0)
        return {0, kHand, 0};
    return Vector3{0, kHand + size.pole - size.height / 2, 0} +
           kAlong * (size.length * float(bone - 1) / (kFlagBones - 1));
}

void addFlagSkeleton(ObjectWriter& file, const FlagSize& size)
{
    std::array<SkeletonBone, kFlagBones> bones{};
    for (int i = 0; i < kFlagBones; ++i)
    {
        SkeletonBone& bone = bones[i];
        const Vector3 joint = jointAt(size, i) * kMetre;
        bone.scale = {1, 1, 1};
        bone.parent = i - 1;
        bone.mirror = i;
        bone.translation = i == 0 ? joint : joint - jointAt(size, i - 1) * kMetre;
        bone.bind.SetTranslation(-joint.x, -joint.y, -joint.z);
    }
    Skeleton head{};
    head.boneCount = kFlagBones;
    file.name("Skeleton", "skeleton", file.add(head));
    file.add(std::span(std::as_const(bones)));
}

// The pole swings from side to side once, and two waves run along the cloth.
BoneKeys wavingKeys(const FlagSize& size)
{
    constexpr float kSwing = 0.045f, kFlutter = 0.034f, kDroop = 0.004f, kPhaseOfBone = 0.13f; // turns
    const Vector3 across = {kAlong.z, 0, -kAlong.x};
    BoneKeys keys;
    for (int frame = 0; frame <= kClipFrames; ++frame)
    {
        const float time = float(frame) / kClipFrames;
        const SineCosine swing = MATH_sincos(time);
        keys.rotations[0].push_back(QUAT_rotation(across, kSwing * swing.sine * (2.4f / size.pole)) *
                                    QUAT_rotation(kAlong, 0.6f * kSwing * swing.cosine));
        for (int bone = 1; bone < kFlagBones; ++bone)
        {
            const float wave = MATH_sincos(2 * time - kPhaseOfBone * float(bone)).sine;
            const float growth = 0.4f + 0.6f * float(bone) / kFlagBones;
            keys.rotations[bone].push_back(QUAT_rotation({0, 1, 0}, kFlutter * wave * growth) *
                                           QUAT_rotation(across, kDroop));
        }
    }
    return keys;
}

float topOf(const FlagSize& size)
{
    return kHand + size.pole;
}

// The flags are lit from above alone: cloth lets the light through, so that both of its sides are bright.
Mesh& finish(Mesh& mesh)
{
    return mesh.forEachVertex([](MeshVertex& vertex) { vertex.normal = {0, 1, 0}; }).scale(kMetre);
}

Mesh poleMesh(const FlagSize& size)
{
    constexpr float kPoleWidth = 0.08f;
    Mesh pole = loft({{{0, topOf(size) + 0.05f, 0}, kPoleWidth, kPoleWidth},
                      {{0, kHand - 0.3f, 0}, kPoleWidth, kPoleWidth}},
                     {.sides = 4});
    return finish(pole.tint(opaque(grey(0.95f))).weigh(0));
}

Mesh clothMesh(const FlagSize& size)
{
    const float top = topOf(size);
    Mesh cloth = grid(kFlagBones - 1, 2,
                      [&](MeshVertex& vertex)
                      {
                          const auto [u, v] = vertex.uv;
                          vertex.position = Vector3{0, top - size.height * v, 0} + kAlong * (size.length * u);
                          const float bone = 1 + u * (kFlagBones - 1);
                          const int first = std::min(int(bone), kFlagBones - 1),
                                    second = std::min(first + 1, kFlagBones - 1);
                          vertex.weights = mixWeights(onBone(first), onBone(second), bone - float(first));
                      });
    Mesh back = cloth;
    back.flip();
    return finish(cloth.append(back));
}

} // namespace

void writeWavingFlags(const Place& place, const Methods& methods)
{
    constexpr FlagSize kSizes[] = {{2.2f, 1.5f, 1}, {3.9f, 2.5f, 1.65f}};
    constexpr float kRoomForWaves = 40; // units
    const auto makeFlag = [&](const FlagSize& size)
    {
        ModelWriter file(methods);
        addFlagSkeleton(file.file(), size);
        addBank(file.file(), "bank",
                {{"wave", addChannel(file.file(), QVGLAnim::RecordType::packedQuats3, wavingKeys(size))}});
        file.add({.name = "flag",
                  .parts = {{poleMesh(size), {"IrradianceSkinned", {{"Texture", {"pole"}}}}},
                            {clothMesh(size), {"IrradianceSkinned", {{"Texture", {"xflc", true}}}}}},
                  .sphereMargin = kRoomForWaves});
        return PACK_encode(file.write());
    };
    // The scene names the file by the flag's type, which is 0 while it is hidden.
    for (const auto& [type, size] : {std::pair(0, 0), {1, 0}, {2, 1}})
        place.write("data/ground/flag_" + std::to_string(type) + ".o", makeFlag(kSizes[size]));
}

} // namespace Forge::Ground
