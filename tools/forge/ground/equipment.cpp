#include "forge/ground/equipment.h"

#include "forge/model/surfaces.h"
#include "match/ball/state.h"
#include "render/effects/spring_net.h"
#include "system/angle.h"

namespace Forge::Ground
{

namespace
{

using Effects::RM_NET::kNetBrightness;

// The scene chooses these files by the nets' model number.
struct Brightness
{
    float cloth; // of nets and flags
    float ball;  // bright enough to be followed in the shade, and where the game dims its light
};
constexpr Brightness kBrightnesses[] = {{kNetBrightness[0], 1.3f},
                                        {kNetBrightness[1], 1.8f},
                                        {kNetBrightness[2], 1.8f}}; // sunshine, floodlights, cloud

// The centres of the ball's panels: the 12 pentagons first, then the 20 hexagons.
std::vector<Vector3> panelCentres()
{
    constexpr float kGolden = 1.618034f;
    std::vector<Vector3> centres;
    const auto addTurned = [&](float small, float large)
    {
        for (const float a : {-small, small})
            for (const float b : {-large, large})
                centres.insert(centres.end(), {{0, a, b}, {a, b, 0}, {b, 0, a}});
    };
    addTurned(1, kGolden);
    addTurned(kGolden, 1 / kGolden);
    for (int corner = 0; corner < 8; ++corner)
        centres.push_back({corner & 1 ? 1.0f : -1.0f, corner & 2 ? 1.0f : -1.0f, corner & 4 ? 1.0f : -1.0f});
    std::ranges::transform(centres, centres.begin(), VEC3_normalize);
    return centres;
}

Picture paintBall()
{
    constexpr std::size_t kPentagons = 12;
    constexpr float kPentagonDistance = 1.0265f; // of its plane from the centre, where a hexagon's is 1
    const std::vector<Vector3> centres = panelCentres();
    const auto pixelAt = [&](float u, float v)
    {
        const SineCosine heading = MATH_sincos(u), latitude = MATH_sincos(v / 2);
        const Vector3 way = {heading.sine * latitude.sine, latitude.cosine, heading.cosine * latitude.sine};
        float nearest = 0, second = 0;
        std::size_t panel = 0;
        for (std::size_t i = 0; i < centres.size(); ++i)
        {
            const float nearness = VEC3_dot(way, centres[i]) / (i < kPentagons ? kPentagonDistance : 1);
            second = std::max(second, std::min(nearness, nearest));
            if (nearness > nearest)
                nearest = nearness, panel = i;
        }
        const float inside = nearest - second; // grows from the seam towards the panel's centre
        Vector3 colour = rgb(0xF0F0EC);
        if (panel < kPentagons)
            colour = mix(mix(colour, rgb(0xD2A032), ease(0.012f, 0.02f, inside)), rgb(0x161A2C),
                         ease(0.034f, 0.042f, inside));
        return toPixel(colour *
                       (std::lerp(0.6f, 0.95f, ease(0, 0.012f, inside)) + 0.05f * ease(0, 0.08f, inside)));
    };
    return paintPixels(512, 256, pixelAt);
}

// Returns the settled net of the goal at +z, in units from the middle of its goal line.
Mesh goalNet()
{
    using namespace Effects::RM_NET;
    const Springnet settled;
    Mesh net;
    for (const NetTriangle& triangle : NET_triangles())
    {
        Mesh::Triangle corners;
        for (std::size_t i = 0; i < corners.size(); ++i)
        {
            const Vector3 node = settled.positions()[triangle[i].node];
            corners[i] =
                net.add({.position = {node.x, node.y, -node.z}, .uv = {triangle[i].u, triangle[i].v}});
        }
        net.addTriangle(corners[0], corners[1], corners[2]);
    }
    return net.smoothNormals();
}

// The game turns a corner flag by a quarter turn about x, so the model lies on its side.
ModelSource cornerFlag(float brightness)
{
    constexpr float kHeight = 1.6f, kCloth = 0.5f, kThickness = 0.045f;
    Matrix44 lying;
    MAT4_rotatex(lying, 0.25f);
    Mesh pole = loft({{{0, kHeight + 0.02f, 0}, 0, 0},
                      {{0, kHeight, 0}, kThickness, kThickness},
                      {{}, kThickness, kThickness}},
                     {.sides = 6});
    pole.forEachVertex([](MeshVertex& vertex)
                       { vertex.colour = opaque(grey(0.85f + 0.15f * vertex.normal.x)); });
    // The cloth curves, so that it shows from the side and from behind the goal.
    Mesh cloth = grid(
        4, 1,
        [](MeshVertex& vertex)
        {
            const auto [u, v] = vertex.uv;
            vertex.position = {-kCloth * 0.7f * u * u, kHeight - kCloth * v, -kCloth * u * (1 - 0.3f * u)};
        });
    const auto finish = [&](Mesh& mesh)
    { return mesh.tint(opaque(grey(brightness))).scale(kMetre).transform(lying); };
    return {"corner_flag",
            {{finish(pole), {"Baked", {{"Texture", {"pole"}}}}},
             {finish(cloth), {"CutOut", {{"Texture", {"flag", true}}}}}}};
}

// The cloth in one of the four phases of a wave that runs away from the pole.
NamedShape paintCornerFlag(int phase)
{
    const auto pixelAt = [&](float u, float v)
    {
        const SineCosine wave = MATH_sincos(1.3f * u + 0.25f * v - float(phase) / 4);
        const float down = (v - 0.14f * u - 0.07f * u * wave.sine) / 0.74f,
                    along = u / (0.94f + 0.04f * wave.cosine);
        const Vector3 colour = (along < 0.5f) == (down < 0.5f) ? rgb(0xF4D21E) : rgb(0xDC3A20);
        return toPixel(colour * (0.88f + 0.16f * wave.cosine * std::sqrt(u)),
                       down > 0 && down < 1 && along < 1);
    };
    return makePage(std::string("flg") + char('a' + phase), paintPixels(64, 64, pixelAt));
}

} // namespace

void writeEquipment(const Place& place, const Methods& methods)
{
    const auto writeModel = [&](const std::string& name, const ModelSource& model)
    { place.write("data/ground/" + name + ".o", packModel(methods, model)); };
    for (std::size_t number = 0; number < std::size(kBrightnesses); ++number)
    {
        const std::string ending = "_" + std::to_string(number);
        const Brightness brightness = kBrightnesses[number];
        const auto ball = [&](float radius, int sides, int rows)
        {
            return ModelSource{"ball",
                               {{sphere(radius, sides, rows).tint(opaque(grey(brightness.ball))),
                                 {"Irradiance", {{"Texture", {"ball"}}}}}}};
        };
        writeModel("ball_high" + ending, ball(BallState::kRadius, 24, 16));
        writeModel("ball_low" + ending,
                   ball(BallState::kRadius * 1.04f, 10, 5)); // the same outline with fewer corners

        const Material cords = {"Blended", {{"Texture", {"nett"}}}};
        Mesh net = goalNet().tint(opaque(grey(brightness.cloth)));
        writeModel("net_AWAY" + ending, {"net", {{net, cords}}});
        writeModel("net_HOME" + ending, {"net", {{net.turn(0.5f), cords}}});
        writeModel("corner_flag" + ending, cornerFlag(brightness.cloth));
    }
    constexpr float kLongestShadow = 40; // units
    writeModel("ball_shadow", {.name = "shadow",
                               .parts = {{sphere(BallState::kRadius, 12, 6), {"Shadow"}}},
                               .sphereMargin = kLongestShadow});

    writeGroundFile(place, "ball.fsh", writeShapeFile(std::array{makePage("ball", paintBall())}));
    std::vector<NamedShape> flag = {
        makePage("pole", paintPixels(4, 4, [](float, float) { return toPixel(rgb(0xEBE6C8)); }))};
    for (int phase = 0; phase < 4; ++phase)
        flag.push_back(paintCornerFlag(phase));
    writeGroundFile(place, "corner_flag.fsh", writeShapeFile(flag));
}

} // namespace Forge::Ground
