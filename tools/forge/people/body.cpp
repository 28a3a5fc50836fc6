#include "forge/people/body.h"

#include "forge/people/accessories.h"
#include "forge/people/limbs.h"
#include "forge/people/shading.h"
#include "forge/people/shirt.h"

namespace People
{

namespace
{

// A place for a name or a number, as seen from straight in front or behind.
struct Patch
{
    const char* texture;
    const Area& cloth;
    float x, y, width, height; // of its centre
    bool behind;
    Level coarsest;
};
constexpr Patch kPatches[] = {{"bnmb", kShirtArea, 0, 1.325f, 0.285f, 0.32f, true, Level::low},
                              {"Tnme", kShirtArea, 0, 1.525f, 0.29f, 0.08f, true, Level::medium},
                              {"Lnme", kShirtArea, 0, 1.125f, 0.29f, 0.08f, true, Level::high},
                              {"fnmb", kShirtArea, 0, 1.385f, 0.12f, 0.12f, false, Level::high},
                              {"lnmb", kShortsArea, 0.125f, 0.75f, 0.09f, 0.1f, false, Level::high},
                              {"rnmb", kShortsArea, -0.125f, 0.75f, 0.09f, 0.1f, false, Level::high}};

struct SockStyle
{
    const char* group;
    float top;
    bool slim;
};
constexpr SockStyle kSockStyles[] = {{"socksLowSlim", 0.4f, true},    {"socksSlim", 0.485f, true},
                                     {"socksHighSlim", 0.575f, true}, {"socksLow", 0.4f, false},
                                     {"socks", 0.485f, false},        {"socksHigh", 0.575f, false}};

// A place where the kit gets dirty. The game knows the texture's name, and shows the group of this name while
// the place is dirty.
struct DirtPatch
{
    const char* texture;
    const Page& page; // of what lies below
    float x, y, width, height;
    bool behind;
};
constexpr DirtPatch kDirtPatches[] = {{"dlbs", kKitPage, 0.1f, 0.87f, 0.24f, 0.3f, true},
                                      {"drbs", kKitPage, -0.1f, 0.9f, 0.24f, 0.28f, true},
                                      {"drfs", kKitPage, -0.11f, 0.88f, 0.22f, 0.3f, false},
                                      {"dlfj", kKitPage, 0.08f, 1.13f, 0.28f, 0.34f, false},
                                      {"drfj", kKitPage, -0.08f, 1.24f, 0.28f, 0.36f, false},
                                      {"dlfk", kSkinPage, 0.1f, 0.54f, 0.2f, 0.26f, false},
                                      {"drfk", kSkinPage, -0.1f, 0.53f, 0.2f, 0.26f, false},
                                      {"drbk", kSkinPage, -0.1f, 0.5f, 0.2f, 0.28f, true}};

// Returns the surface's triangles on that place, moved out far enough to be seen.
Forge::ModelPart dirtOver(Mesh surface, const DirtPatch& patch)
{
    constexpr float kLift = 0.0025f, kLeastFacing = 0.1f; // metres
    surface.forEachVertex(
        [&](MeshVertex& vertex)
        {
            const float right = (vertex.position.x - patch.x) * (patch.behind ? -1 : 1);
            vertex.uv2 = {0.5f + right / patch.width, 0.5f + (patch.y - vertex.position.y) / patch.height};
        });
    std::erase_if(surface.triangles,
                  [&](const Mesh::Triangle& triangle)
                  {
                      Forge::Bounds covered;
                      float facing = 0;
                      for (const std::uint32_t index : triangle)
                      {
                          const MeshVertex& vertex = surface.vertices[index];
                          covered.include({vertex.uv2.u, vertex.uv2.v, 0});
                          facing += (patch.behind ? -vertex.normal.z : vertex.normal.z) / 3;
                      }
                      return facing < kLeastFacing || std::min(covered.most.x, covered.most.y) < 0 ||
                             std::max(covered.least.x, covered.least.y) > 1;
                  });
    surface.cut([](Vector3) { return false; })
        .forEachVertex([](MeshVertex& vertex) { vertex.position += vertex.normal * kLift; });
    return {surface,
            {"Lettered", {{"Texture", {patch.page.code}}, {"Lettering", {patch.texture, true}}}},
            patch.texture};
}

bool liesOnPatch(const Mesh& cloth, const Mesh::Triangle& triangle, const Patch& patch)
{
    constexpr float kBlankMargin = 0.1f, kLeastFacing = 0.3f;
    Forge::Bounds inPatch;
    float facing = 0;
    for (const std::uint32_t index : triangle)
    {
        const MeshVertex& vertex = cloth.vertices[index];
        if (vertex.uv.v < patch.cloth.at(0, 0).v || vertex.uv.v > patch.cloth.at(0, patch.cloth.height).v)
            return false;
        inPatch.include({vertex.uv2.u, vertex.uv2.v, 0});
        facing += (patch.behind ? -vertex.normal.z : vertex.normal.z) / 3;
    }
    return facing > kLeastFacing && std::min(inPatch.most.x, inPatch.most.y) > kBlankMargin &&
           std::max(inPatch.least.x, inPatch.least.y) < 1 - kBlankMargin;
}

// Moves the triangles under the patch into a part whose render method prints the lettering on the cloth.
Forge::ModelPart takePatch(Mesh& cloth, const Patch& patch)
{
    cloth.forEachVertex(
        [&](MeshVertex& vertex)
        {
            const float right = (vertex.position.x - patch.x) * (patch.behind ? -1 : 1);
            vertex.uv2 = {0.5f + right / patch.width, 0.5f + (patch.y - vertex.position.y) / patch.height};
        });
    Mesh taken = cloth;
    std::erase_if(taken.triangles,
                  [&](const auto& triangle) { return !liesOnPatch(taken, triangle, patch); });
    std::erase_if(cloth.triangles, [&](const auto& triangle) { return liesOnPatch(taken, triangle, patch); });
    return {taken.cut([](Vector3) { return false; }),
            {"Lettered", {{"Texture", {kKitPage.code}}, {"Lettering", {patch.texture, true}}}}};
}

Mesh shorts(const Anatomy& anatomy, Level level)
{
    return kShortsArea.fit(anatomy.bothSides(leftShorts(anatomy, level)).smoothNormals());
}

void addCollars(Parts& parts, const Anatomy& anatomy, Level level)
{
    constexpr float kFlat = 0.005f, kStanding = 0.015f; // heights of the band
    if (level == Level::medium)
        addPiece(parts, neckBand(anatomy, level, kFlat), kKitPage);
    if (level != Level::high)
        return;
    addPiece(parts, neckBand(anatomy, level, kFlat), kKitPage, "roundCollar");
    addPiece(parts, foldedCollar(anatomy, 0.2f).append(vNeckBand(anatomy)), kKitPage, "shirtCollar");
    addPiece(parts, vNeckSkin(anatomy), kSkinPage, "shirtCollarOpening");
    addPiece(parts, vNeckBand(anatomy), kKitPage, "vCollar");
    addPiece(parts, vNeckSkin(anatomy), kSkinPage, "vCollar");
    addPiece(parts, neckBand(anatomy, level, kStanding), kKitPage, "standingCollar");
    addPiece(parts, placket(anatomy), kKitPage, "standingCollarPlacket");
    addPiece(parts,
             foldedCollar(anatomy, 0.02f).append(placket(anatomy)).append(neckBand(anatomy, level, kFlat)),
             kKitPage, "poloCollar");
}

// To save draws, the coarser bodies always have short sleeves and bare hands, and wear the others over them.
void addArms(Parts& parts, const Anatomy& anatomy, Level level)
{
    constexpr float kGlovePadding = 0.007f;
    const Mesh armband = captainsArmband(anatomy, level);
    const Mesh shortSleeve = leftSleeve(anatomy, level, Sleeve::shortOne);
    const Mesh longSleeve = leftSleeve(anatomy, level, Sleeve::longOne);
    if (level == Level::high)
    {
        addPiece(parts, shortSleeve, kKitPage, "shortSleeveLeft");
        addPiece(parts, anatomy.mirrored(shortSleeve), kKitPage, "shortSleeveRight");
        addPiece(parts, shortSleeve, kKitPage, "shortSleeveCaptain");
    }
    else
        addPiece(parts, anatomy.bothSides(shortSleeve), kKitPage);
    addPiece(parts, armband, kKitPage, "shortSleeveCaptain");
    addPiece(parts, longSleeve, kKitPage, "longSleeveLeft");
    addPiece(parts, anatomy.mirrored(longSleeve), kKitPage, "longSleeveRight");
    addPiece(parts, Mesh(longSleeve).append(armband), kKitPage, "longSleeveCaptain");

    addPiece(parts, kArmArea.fit(anatomy.bothSides(leftArm(anatomy, level))), kSkinPage);
    addPiece(parts, kHandArea.fit(anatomy.bothSides(leftHand(anatomy, level, 0))), kSkinPage,
             level == Level::high ? "hands" : "");
    addPiece(parts, kGloveArea.fit(anatomy.bothSides(leftHand(anatomy, level, kGlovePadding))), kKitPage,
             "gloves");
}

} // namespace

void addPiece(Parts& parts, Mesh mesh, const Page& page, const std::string& group)
{
    // The light from the grass would turn skin and fair hair green. In reality they scatter red light into
    // their shadows.
    if (&page != &kKitPage)
        mesh.forEachVertex(
            [](MeshVertex& vertex)
            {
                const float below = ease(0.3f, -0.9f, vertex.normal.y);
                vertex.colour = {0.94f + 0.3f * below, 0.91f + 0.15f * below, 0.89f + 0.24f * below, 1};
            });
    constexpr const char* kMethod = "IrradianceSkinned";
    for (Forge::ModelPart& part : parts)
        if (part.group == group && part.material.method == kMethod &&
            part.material.textures.at("Texture").name == page.code)
        {
            part.mesh.append(mesh);
            return;
        }
    parts.push_back({mesh, {kMethod, {{"Texture", {page.code}}}}, group});
}

Parts bodyParts(const Anatomy& anatomy, Level level)
{
    Parts parts;
    Mesh cloth = shirt(anatomy, level).append(shorts(anatomy, level));
    const Mesh legs = kLegArea.fit(anatomy.bothSides(leftLeg(anatomy, level)));
    for (const Patch& patch : kPatches)
        if (level <= patch.coarsest)
            parts.push_back(takePatch(cloth, patch));
    addPiece(parts, cloth, kKitPage);
    addCollars(parts, anatomy, level);
    addArms(parts, anatomy, level);

    addPiece(parts, legs, kSkinPage);
    addPiece(parts, kBootArea.fit(anatomy.bothSides(leftBoot(anatomy, level))), kKitPage);
    for (const auto& [group, top, slim] : kSockStyles)
        addPiece(parts, kSockArea.fit(anatomy.bothSides(leftSock(anatomy, level, top, slim))), kKitPage,
                 group);
    if (level == Level::high)
        addJewellery(parts, anatomy);
    if (level <= Level::medium)
        for (const DirtPatch& patch : kDirtPatches)
            parts.push_back(dirtOver(&patch.page == &kKitPage ? cloth : legs, patch));
    return parts;
}

Mesh plainBody(const Anatomy& anatomy, Level level)
{
    const Mesh limbs = leftSleeve(anatomy, level, Sleeve::shortOne)
                           .append(leftArm(anatomy, level))
                           .append(leftHand(anatomy, level, 0))
                           .append(leftLeg(anatomy, level))
                           .append(leftSock(anatomy, level, kSockStyles[0].top, false))
                           .append(leftBoot(anatomy, level));
    return shirt(anatomy, level).append(shorts(anatomy, level)).append(anatomy.bothSides(limbs));
}

} // namespace People
