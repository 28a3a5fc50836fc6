/*
 * Generates the lab's sample models with their textures: spheres, a human figure of lofted tubes,
 * a lawn and its surroundings. buildSamples reads the methods and the body, then prepares writers
 * that hold the textures or the skeleton which several files need, and each file is written from a
 * copy of one of these. FigureBuilder models the trunk, the head and the left limbs in metres,
 * weighs them to the body's bones, mirrors the limbs and scales the whole to game units. The
 * surroundings and the lawn are built in game units from the start.
 */
#include "forge/model/samples.h"

#include "forge/model/surfaces.h"
#include "forge/motion/skeleton_file.h"
#include "forge/paint/noise.h"
#include "forge/shape/shape.h"
#include "system/colour.h"

namespace Forge
{

namespace
{

constexpr Vector4 kSkin = {0.82f, 0.62f, 0.47f, 1}, kHair = {0.21f, 0.15f, 0.11f, 1};
constexpr Vector4 kShirt = {0.78f, 0.12f, 0.14f, 1}, kShorts = {0.92f, 0.92f, 0.92f, 1};
constexpr Vector4 kBoots = {0.1f, 0.1f, 0.1f, 1};

// A garment's plain colour, and its place in the kit page in pixels.
struct Cloth
{
    Vector4 colour;
    Uv topLeft, bottomRight;
};
constexpr float kKitPageSide = 512;
constexpr Cloth kShirtCloth = {kShirt, {0, 4}, {512, 284}}, kSleeveCloth = {kShirt, {0, 292}, {512, 348}};
constexpr Cloth kShortsCloth = {kShorts, {4, 356}, {252, 508}}, kSockCloth = {kShirt, {260, 356}, {380, 508}};
// Lies at (0.875, 0.84375), outside the four pieces of cloth. fitUv gets this point for both
// corners, so a whole mesh lands on it, and a kit page has to be white there.
constexpr Uv kWhitePatch = {448 / kKitPageSide, 432 / kKitPageSide}; // for what keeps its vertex colours

// Builds the figure in metres: x to its left, y up, z forward.
class FigureBuilder
{
public:
    // Keeps a reference to the body, which must outlive the builder. Up to 8 sides give one step
    // and more give three, so the figures of 6 and 16 sides differ in both.
    FigureBuilder(const Motion::Body& body, int sides, Dress dress)
        : m_body(body),
          m_dress(dress), m_upright{.sides = sides, .steps = sides > 8 ? 3 : 1, .parallelRings = true}
    {
    }

    Mesh build() const
    {
        // Order matters: the left side is appended before `mirror` changes it in place into the
        // right side with the partner bones. Scaling comes last, because the rings and the joints
        // used for the weights are both in metres.
        Mesh leftSide = arm().append(leg());
        Mesh figure = trunk().append(head()).append(leftSide);
        return figure.append(leftSide.mirror([&](int bone) { return m_body[bone].mirror; }))
            .scale(Motion::kUnitsPerMetre);
    }

private:
    BoneChain::Link link(std::string_view name, float blend = 0) const
    {
        const int bone = Motion::findBone(m_body, name);
        Vector3 joint;
        // Joints are relative to the parent, so they are summed up to the root: a root at a height
        // of 1 and its child 0.5 above it put the child's joint at 1.5.
        for (int above = bone; above >= 0; above = m_body[above].parent)
            joint += m_body[above].joint;
        return {bone, joint, blend};
    }

    // With a kit page the vertex colours are left alone and the colour has to come from the page;
    // otherwise the texture coordinates are left alone. On the page a sleeve covers v from 292 /
    // 512 = 0.57 to 348 / 512 = 0.68.
    Mesh clothed(Mesh mesh, const Cloth& cloth) const
    {
        const auto inPage = [](Uv pixel) { return Uv{pixel.u / kKitPageSide, pixel.v / kKitPageSide}; };
        return m_dress == Dress::kitPage ? mesh.fitUv(inPage(cloth.topLeft), inPage(cloth.bottomRight))
                                         : mesh.tint(cloth.colour);
    }

    Mesh trunk() const
    {
        const Mesh shirt = loft({{{0, 1.65f, 0.02f}, 0.13f, 0.13f},
                                 {{0, 1.58f, 0.02f}, 0.36f, 0.19f, 2.4f},
                                 {{0, 1.46f, 0.02f}, 0.35f, 0.26f, 2.4f},
                                 {{0, 1.30f, 0.015f}, 0.32f, 0.24f, 2.4f},
                                 {{0, 1.12f, 0}, 0.31f, 0.22f, 2.4f},
                                 {{0, 0.95f, 0}, 0.39f, 0.26f, 2.4f}},
                                m_upright);
        return clothed(shirt, kShirtCloth)
            .weigh({{link("pelvis"), link("waist", 0.1f), link("spine", 0.1f), link("chest", 0.1f)}});
    }

    Mesh head() const
    {
        // The limit between hair and skin falls towards the back of the head: it is 1.835 at z =
        // 0.1 and 1.7525 at z = -0.05.
        constexpr float kHairline = 1.835f, kHairlineSlope = 0.55f;
        return loft({{{0, 1.90f, 0.025f}, 0, 0},
                     {{0, 1.89f, 0.025f}, 0.085f, 0.11f},
                     {{0, 1.855f, 0.025f}, 0.145f, 0.19f},
                     {{0, 1.79f, 0.03f}, 0.16f, 0.21f},
                     {{0, 1.71f, 0.04f}, 0.13f, 0.17f},
                     {{0, 1.665f, 0.025f}, 0.115f, 0.12f},
                     {{0, 1.60f, 0.02f}, 0.125f, 0.125f}},
                    m_upright)
            .fitUv(kWhitePatch, kWhitePatch)
            .forEachVertex(
                [](MeshVertex& vertex)
                {
                    const Vector3 at = vertex.position;
                    vertex.colour = at.y > kHairline + kHairlineSlope * (at.z - 0.1f) ? kHair : kSkin;
                })
            .weigh({{link("chest"), link("neck", 0.03f), {link("head").bone, {0, 1.69f, 0.03f}, 0.03f}}});
    }

    Mesh arm() const
    {
        constexpr float kOutside = 0.195f;
        Mesh sleeve = loft({{{0.15f, 1.615f, 0.01f}, 0, 0},
                            {{0.165f, 1.59f, 0.01f}, 0.11f, 0.12f},
                            {{0.185f, 1.53f, 0.01f}, 0.125f, 0.135f},
                            {{kOutside, 1.38f, 0.01f}, 0.115f, 0.125f}},
                           m_upright);
        // Starts at a height of 1.42, inside the sleeve, which ends at 1.38, so that no gap shows
        // at the hem.
        Mesh bare = loft({{{kOutside, 1.42f, 0.01f}, 0.095f, 0.1f},
                          {{kOutside, 1.27f, 0.01f}, 0.08f, 0.08f},
                          {{kOutside - 0.005f, 1.20f, 0.01f}, 0.085f, 0.085f},
                          {{kOutside - 0.02f, 1.01f, 0.01f}, 0.05f, 0.06f},
                          {{kOutside - 0.02f, 0.93f, 0.01f}, 0.04f, 0.095f},
                          {{kOutside - 0.025f, 0.86f, 0.01f}, 0.025f, 0.07f},
                          {{kOutside - 0.03f, 0.84f, 0.01f}, 0, 0}},
                         m_upright);
        // The weights are given once both are joined, so that skin and sleeve follow the bones
        // alike where they overlap.
        return clothed(sleeve, kSleeveCloth)
            .append(bare.fitUv(kWhitePatch, kWhitePatch).tint(kSkin))
            .weigh({{link("left_shoulder"), link("left_upper_arm", 0.1f), link("left_elbow", 0.06f),
                     link("left_forearm", 0.06f), link("left_wrist", 0.03f)}});
    }

    Mesh leg() const
    {
        constexpr float kX = 0.09f;
        Mesh shorts = loft({{{kX - 0.01f, 1.02f, 0}, 0.17f, 0.2f},
                            {{kX, 0.85f, 0}, 0.19f, 0.24f},
                            {{kX + 0.005f, 0.66f, 0}, 0.19f, 0.21f}},
                           m_upright);
        // The pieces overlap in height: the thigh starts at 0.74 inside the shorts, which end at
        // 0.66, and the sock starts at 0.47 around the thigh, which ends at 0.45.
        Mesh thigh = loft({{{kX, 0.74f, 0}, 0.16f, 0.17f},
                           {{kX, 0.63f, 0.003f}, 0.14f, 0.15f},
                           {{kX, 0.54f, 0.005f}, 0.115f, 0.12f},
                           {{kX, 0.45f, -0.005f}, 0.113f, 0.118f}},
                          m_upright);
        Mesh sock = loft({{{kX, 0.47f, -0.003f}, 0.12f, 0.125f},
                          {{kX, 0.38f, -0.012f}, 0.125f, 0.135f},
                          {{kX, 0.17f, -0.003f}, 0.07f, 0.075f},
                          {{kX, 0.07f, 0}, 0.07f, 0.085f}},
                         m_upright);
        // These rings follow one another along z from heel to toe, so the loft needs another front
        // than the upright pieces.
        Mesh boot = loft({{{kX, 0.05f, -0.07f}, 0, 0},
                          {{kX, 0.05f, -0.055f}, 0.07f, 0.085f, 3},
                          {{kX, 0.055f, 0.02f}, 0.085f, 0.11f, 3},
                          {{kX, 0.032f, 0.13f}, 0.1f, 0.064f, 3},
                          {{kX, 0.022f, 0.2f}, 0.06f, 0.04f},
                          {{kX, 0.02f, 0.22f}, 0, 0}},
                         {.sides = m_upright.sides, .front = {0, 1, 0}, .parallelRings = true});
        // Borrows the hip's joint first and is then replaced by a link of the pelvis one metre
        // straight above it. The chain thus comes down in line with the leg instead of slanting in
        // from the pelvis's own joint.
        BoneChain::Link aboveHip = link("left_hip");
        aboveHip = {link("pelvis").bone, aboveHip.joint + Vector3{0, 1, 0}};
        // The boot is appended after the others are weighed, because the chain would replace its
        // weights too; it follows the ankle alone and stays rigid.
        return clothed(shorts, kShortsCloth)
            .append(thigh.fitUv(kWhitePatch, kWhitePatch).tint(kSkin))
            .append(clothed(sock, kSockCloth))
            .weigh({{aboveHip, link("left_hip", 0.1f), link("left_knee", 0.06f), link("left_ankle", 0.04f)}})
            .append(boot.fitUv(kWhitePatch, kWhitePatch).tint(kBoots).weigh(link("left_ankle").bone));
    }

    const Motion::Body& m_body;
    const Dress m_dress;
    const LoftOptions m_upright;
};

// `colourAt` gets u and v from 0 to 1, and returns red, green, blue and alpha.
std::vector<std::byte> sampleShape(const std::function<Vector4(float u, float v)>& colourAt)
{
    constexpr int kSide = 256;
    Picture picture{kSide, kSide, {}};
    for (int y = 0; y < kSide; ++y)
        for (int x = 0; x < kSide; ++x)
        {
            // u and v stop at 255 / 256 and never reach 1, so a pattern that repeats after 1 tiles
            // without a doubled row or column.
            const Vector4 colour = colourAt(float(x) / kSide, float(y) / kSide);
            picture.pixels.push_back(Sorvik::Colour::pack(colour.w, colour.x, colour.y, colour.z));
        }
    return makeShape(picture, {.mips = true});
}

std::vector<std::byte> noiseShape(Vector3 colour, float contrast, int period)
{
    return sampleShape(
        [&](float u, float v)
        {
            const float cells = float(period);
            const Vector3 shade =
                colour * (1 + contrast * tiledNoise(u * cells, v * cells, period, period, 1));
            return Vector4{shade.x, shade.y, shade.z, 1};
        });
}

// A sky, and a piece for each of the rigid methods: a wall, a fence on it, a line and a post with its shadow.
void writeSurroundings(const Place& place, const Methods& methods)
{
    constexpr float kHalf = 20 * Motion::kUnitsPerMetre, kWallHeight = 45, kFenceTop = 130, kMesh = 24;
    constexpr Vector3 kHorizon = {0.75f, 0.83f, 0.91f}, kZenith = {0.27f, 0.49f, 0.8f},
                      kPost = {-150, 0, -60};
    const auto textured = [](const char* method, const char* name) {
        return Material{method, {{"Texture", {name}}}};
    };

    Mesh dome =
        sphere(kHalf, 24, 24)
            .forEachVertex(
                [&](MeshVertex& vertex)
                {
                    // The horizon's colour holds up to a normal's y of 0.1 and the zenith's from
                    // 0.35 on, with a linear change between them.
                    const Vector3 colour =
                        kHorizon + (kZenith - kHorizon) * std::clamp(4 * vertex.normal.y - 0.4f, 0.0f, 1.0f);
                    vertex.colour = {colour.x, colour.y, colour.z, 1};
                });
    Mesh wall, fence;
    for (const float turns : {0.0f, 0.25f, 0.5f, 0.75f})
    {
        const auto side = [&](float bottom, float top)
        {
            return quad({-kHalf, top, -kHalf}, {kHalf, top, -kHalf}, {kHalf, bottom, -kHalf},
                        {-kHalf, bottom, -kHalf})
                .turn(turns);
        };
        // A side is 2 * kHalf long, so one repeat of the texture covers 90 units along it. Half a
        // repeat over the height of 45 is 90 as well, which leaves the pattern undistorted.
        wall.append(side(0, kWallHeight).fitUv({}, {kHalf / kWallHeight, 0.5f}));
        fence.append(
            side(kWallHeight, kFenceTop).fitUv({}, {2 * kHalf / kMesh, (kFenceTop - kWallHeight) / kMesh}));
    }
    // Lies 0.3 above the lawn's plane at 0, as surfaces in one plane would fight over depth. Its
    // texture is opaque for a quarter of v, so 6.25 of the 25 units show as the line.
    const Mesh line =
        quad({-kHalf, 0.3f, -170}, {kHalf, 0.3f, -170}, {kHalf, 0.3f, -145}, {-kHalf, 0.3f, -145});
    Mesh post = loft({{{0, 70, 0}, 0, 0}, {{0, 66, 0}, 9, 9}, {{0, 0, 0}, 12, 12}})
                    .tint({1, 0.8f, 0.1f, 1})
                    .move(kPost);

    ModelWriter file(methods);
    file.addTexture("blnk", whiteShape());
    file.addTexture("wall", noiseShape({0.16f, 0.24f, 0.42f}, 0.1f, 16));
    file.addTexture("wire", sampleShape(
                                [](float u, float v) {
                                    return Vector4{0.3f, 0.33f, 0.3f, float(u < 0.2f || v < 0.2f)};
                                }));
    file.addTexture("line", sampleShape(
                                [](float, float v) {
                                    return Vector4{0.89f, 0.91f, 0.87f, float(std::abs(v - 0.5f) < 0.125f)};
                                }));
    file.add({"surroundings",
              {{dome, textured("Sky", "blnk")},
               {wall, textured("Baked", "wall")},
               {fence, textured("CutOut", "wire")},
               {line, textured("Blended", "line")},
               {post, textured("ThreeLights", "blnk")}}});
    file.add({.name = "post_shadow", .parts = {{post, {"Shadow"}}}, .sphereMargin = kHalf});
    place.write("data/lab/models/surroundings.o", file.write());
}

// A mown lawn of 40 x 40 metres.
ModelSource lawn()
{
    constexpr int kStripes = 10;
    constexpr float kHalf = 20 * Motion::kUnitsPerMetre, kStripe = 2 * kHalf / kStripes;
    constexpr float kBladesRepeat = 2 * Motion::kUnitsPerMetre;
    Mesh mesh;
    for (int stripe = 0; stripe < kStripes; ++stripe)
    {
        const float left = -kHalf + float(stripe) * kStripe, right = left + kStripe;
        const float shade = stripe % 2 ? 1.04f : 0.96f;
        mesh.append(quad({left, 0, -kHalf}, {right, 0, -kHalf}, {right, 0, kHalf}, {left, 0, kHalf})
                        .tint({shade, shade, shade, 1}));
    }
    mesh.forEachVertex(
        [](MeshVertex& vertex)
        {
            // Replaces each quad's own coordinates by ones from the position, so that the textures
            // run on across the stripes. The first goes from -0.5 to 0.5 over the lawn, and the
            // second from -10 to 10, one repeat for every 2 metres.
            vertex.uv = {vertex.position.x / (2 * kHalf), vertex.position.z / (2 * kHalf)};
            vertex.uv2 = {vertex.position.x / kBladesRepeat, vertex.position.z / kBladesRepeat};
        });
    return {"ground", {{mesh, {"TwoLayers", {{"Texture", {"lawn"}}, {"Detail", {"detl"}}}}}}};
}

void buildSamples(const Place& place)
{
    constexpr float kRoomForPoses = 40, kRoomForShadows = 300, kSphereRadius = 24;
    const Methods methods = readMethods(place);
    const Motion::Body body = Motion::readBody(place);
    // Scene objects that name the same file each take its next model.
    const auto writeCopies = [&](ModelWriter file, const ModelSource& model, int copies)
    {
        // `file` is the function's own copy of the writer, so the models added here do not reach
        // the caller's, which can start the next file with the same textures and skeleton.
        for (int copy = 0; copy < copies; ++copy)
            file.add(model);
        place.write("data/lab/models/" + model.name + ".o", file.write());
    };

    ModelWriter plain(methods);
    plain.addTexture("blnk", whiteShape());
    writeCopies(plain, {"sphere", {{sphere(kSphereRadius, 48, 24), {"Irradiance", {{"Texture", {"blnk"}}}}}}},
                6);
    const Material threeLights{"ThreeLights", {{"Texture", {"blnk"}}}};
    writeCopies(plain, {"three_lights", {{sphere(kSphereRadius, 24, 12), threeLights}}}, 1);

    ModelWriter skinned(methods);
    Motion::addSkeleton(skinned.file(), body);
    writeCopies(skinned, {"figure_shadow", {{tubeFigure(body, 6), {"ShadowSkinned"}}}, {}, kRoomForShadows},
                4);
    // Added only now, so that the file of the shadow above does without the texture while the
    // figures below have it.
    skinned.addTexture("tp00", whiteShape());
    const Material kit{"IrradianceSkinned", {{"Texture", {"tp00"}}}};
    writeCopies(skinned, {"figure", {{tubeFigure(body, 16), kit}}, {}, kRoomForPoses}, 2);
    const Material byProcessor{"IrradianceSkinnedByProcessor", kit.textures};
    writeCopies(skinned, {"figure_by_processor", {{tubeFigure(body, 16), byProcessor}}, {}, kRoomForPoses},
                1);
    // The clothes carry no colour of their own here, so they are white until the game binds a page
    // in place of tp00.
    writeCopies(skinned, {"figure_in_kit", {{tubeFigure(body, 16, Dress::kitPage), kit}}, {}, kRoomForPoses},
                1);

    ModelWriter ground(methods);
    ground.addTexture("lawn", noiseShape({0.37f, 0.53f, 0.22f}, 0.06f, 12));
    ground.addTexture("detl", noiseShape({0.5f, 0.5f, 0.5f}, 0.12f, 96));
    writeCopies(ground, lawn(), 1);
    writeSurroundings(place, methods);
}

const Registration kRegistered({
    .name = "model",
    .summary = "the sample models that lab draws",
    .sources = {std::string(kMethodFolder), "content/motion/skeleton.txt"},
    .build = buildSamples,
});

} // namespace

Mesh tubeFigure(const Motion::Body& body, int sides, Dress dress)
{
    return FigureBuilder(body, sides, dress).build();
}

std::vector<std::byte> whiteShape()
{
    // All bits are set, so the pixels are opaque white in whatever order the channels are packed.
    constexpr int kSide = 4;
    return makeShape({kSide, kSide, std::vector<std::uint32_t>(kSide * kSide, 0xFFFFFFFF)}, {});
}

} // namespace Forge
