#include "forge/ground/pitch.h"

#include "forge/model/surfaces.h"
#include "match/pitch/pitch.h"
#include "system/angle.h"
#include "system/pack.h"

namespace Forge::Ground
{

namespace
{

constexpr float kLineWidth = 0.12f;
// A line is painted on a strip this many times as wide, which stays some pixels wide at any distance.
constexpr float kStripShare = 16;

Mesh flatSheet(float fromX, float fromZ, float toX, float toZ, int columns, int rows)
{
    return quad({fromX, 0, fromZ}, {toX, 0, fromZ}, {toX, 0, toZ}, {fromX, 0, toZ}, columns, rows);
}

// Returns the light on the ground, as a share of that at the centre spot.
float groundLight(const Site& site, LightCode code, Vector3 place)
{
    const float x = std::fabs(place.x) / site.lawn.halfWidth, z = std::fabs(place.z) / site.lawn.halfLength;
    if (!isFloodlit(code))
        return 1 - 0.07f * ease(0.6f, 1.2f, std::max(x, z)); // the stands hide more of the sky
    // Each lamp has a pool of light, and beyond the lines the light falls off quickly.
    const float pools = 0.07f * ease(0.55f, 0, std::hypot(x - 0.45f, z - 0.5f));
    const float beyond =
        std::max(std::fabs(place.x) - site.lawn.halfWidth, std::fabs(place.z) - site.lawn.halfLength);
    return (1 + pools - 0.12f * ease(0.85f, 1.5f, std::hypot(x, z))) *
           std::lerp(1.0f, 0.75f, ease(-4, 8, beyond)) * std::lerp(1.0f, 0.15f, ease(8, 40, beyond));
}

// Returns the colour in which the light shows a white surface that faces up.
Vector3 whiteOnGround(const MatchLight& light)
{
    const Vector4 lit = IRRAD_evaluateBlock(light.lightAt({}), {0, 1, 0});
    return mix({lit.x, lit.y, lit.z}, grey(1), 0.6f);
}

// The ground from the grass to the horizon, in rings.
Mesh surroundingGround(const Site& site, const MatchLight& light, LightCode code)
{
    constexpr float kTile = 4, kStreet = 14;               // metres
    constexpr float kRings[] = {-0.2f, 3, 8, 20, 45, 250}; // it begins under the grass, which leaves no crack
    const Vector3 inner = {site.lawn.grassX(), 0, site.lawn.grassZ()};
    const float trackWidth = std::max(site.design.sideGap, site.design.endGap);
    Mesh ground;
    for (int side = 0; side < 4; ++side)
        ground.append(grid(6, int(std::size(kRings)) - 1,
                           [&](MeshVertex& vertex)
                           {
                               const float out = kRings[std::lround(vertex.uv.v * (std::size(kRings) - 1))];
                               const float along = vertex.uv.u * 2 - 1, sign = side % 2 ? -1 : 1;
                               vertex.position =
                                   scaled(inner + grey(out),
                                          side < 2 ? Vector3{sign, 0, along} : Vector3{along, 0, sign});
                               vertex.uv = {vertex.position.x / kTile, vertex.position.z / kTile};
                               const Vector3 paint = mix(site.design.track, rgb(0x565A50),
                                                         ease(trackWidth, trackWidth + kStreet, out));
                               vertex.colour = opaque(scaled(paint, whiteOnGround(light)) *
                                                      (2 * groundLight(site, code, vertex.position)));
                           }));
    return ground;
}

// A strip along the points whose texture varies only across it.
Mesh lineStrip(std::span<const Vector3> path, float width = kLineWidth)
{
    const float half = width * kStripShare / 2;
    const SectionPoint section[] = {{-half, 0}, {half, 0}};
    return sweep(section, path).forEachVertex([](MeshVertex& vertex) { vertex.uv = {vertex.uv2.v, 0.5f}; });
}

// It is longer by half its width at both ends, which closes the corners.
Mesh straightLine(Vector3 from, Vector3 to)
{
    constexpr float kLongestPiece = 8; // metres: the light changes along a line
    const Vector3 extra = VEC3_scaletolength(to - from, kLineWidth / 2);
    const int pieces = int(VEC3_distance(from, to) / kLongestPiece) + 1;
    std::vector<Vector3> path;
    for (int i = 0; i <= pieces; ++i)
        path.push_back(mix(from - extra, to + extra, float(i) / float(pieces)));
    return lineStrip(path);
}

// The angles are turns from +z towards +x.
Mesh arcLine(Vector3 centre, float radius, float from, float to)
{
    const int pieces = 6 + int((to - from) * radius * 10);
    std::vector<Vector3> path;
    for (int i = 0; i <= pieces; ++i)
    {
        const SineCosine way = MATH_sincos(std::lerp(from, to, float(i) / float(pieces)));
        path.push_back(centre + Vector3{way.sine, 0, way.cosine} * radius);
    }
    return lineStrip(path);
}

// A disc whose texture runs from the line's middle outwards.
Mesh spotMark(Vector3 centre)
{
    constexpr float kRadius = 0.12f, kReach = 3;
    return grid(
        12, 1,
        [&](MeshVertex& vertex)
        {
            const SineCosine way = MATH_sincos(vertex.uv.u);
            vertex.position = centre + Vector3{way.sine, 0, way.cosine} * (vertex.uv.v * kRadius * kReach);
            vertex.uv = {0.5f + vertex.uv.v * kReach / kStripShare / 2, 0.5f};
        });
}

Mesh markings(const Lawn& lawn)
{
    using Pitch = PitchModel;
    constexpr float kCornerRadius = 48 / kMetre, kCircle = Pitch::kCentreCircleRadius / kMetre;
    const float x = lawn.halfWidth,
                z = lawn.halfLength - kLineWidth / 2; // the goal line lies under the posts
    Mesh end = straightLine({-x, 0, z}, {x, 0, z});
    for (const auto& [halfWidth, depth] : {std::pair(Pitch::kPenaltyAreaHalfWidth, Pitch::kPenaltyAreaDepth),
                                           std::pair(Pitch::kGoalAreaHalfWidth, Pitch::kGoalAreaDepth)})
    {
        const float side = halfWidth / kMetre, front = lawn.halfLength - depth / kMetre;
        end.append(straightLine({-side, 0, front}, {side, 0, front}));
        end.append(straightLine({-side, 0, front}, {-side, 0, z}));
        end.append(straightLine({side, 0, front}, {side, 0, z}));
    }
    const Vector3 spot = {0, 0, lawn.halfLength - Pitch::kPenaltySpotDistance / kMetre};
    const float opening =
        MATH_acos((Pitch::kPenaltyAreaDepth - Pitch::kPenaltySpotDistance) / Pitch::kCentreCircleRadius);
    end.append(spotMark(spot)).append(arcLine(spot, kCircle, 0.5f - opening, 0.5f + opening));
    end.append(arcLine({x, 0, z}, kCornerRadius, 0.5f, 0.75f))
        .append(arcLine({-x, 0, z}, kCornerRadius, 0.25f, 0.5f));
    end.append(straightLine({x, 0, -z}, {x, 0, z})).append(arcLine({}, kCircle, 0, 0.5f));

    Mesh all = end;
    return all.append(end.turn(0.5f)).append(straightLine({-x, 0, 0}, {x, 0, 0})).append(spotMark({}));
}

NamedShape lineTexture()
{
    constexpr int kWidth = 128;
    const auto pixelAt = [](float u, float)
    { return toPixel(grey(1), std::fabs(u - 0.5f) * kStripShare < 0.5f); };
    // Its mips end at 4 pixels across. With fewer, a distant line would fill its strip and get hard edges.
    NamedShape texture = {"line", makeShape(paintPixels(kWidth, kWidth / 4, pixelAt), {.mips = true})};

    // Averaging sRGB values makes a thin white line fainter than a camera sees it, so the last levels get
    // more.
    auto& shape = reinterpret_cast<SHAPE&>(texture.shape[0]);
    constexpr float kLastAlphas[] = {0.66f, 0.44f, 0.26f};
    for (int level = int(shape.mips - std::size(kLastAlphas)); const float alpha : kLastAlphas)
    {
        ++level;
        const ShapeLevel size = SHAPE_getLevel(shape, level);
        for (int y = 0; y < size.height; ++y)
            for (const int x : {size.width / 2 - 1, size.width / 2})
                SHAPE_setPixel(shape, x, y, level, toPixel(grey(1), alpha));
    }
    return texture;
}

// Returns how much of the sun the stadium hides at this place, from 0 to 1.
float shadeAt(const Site& site, Vector3 towardsSun, Vector3 place)
{
    // The rays go to different parts of the sun's disc, so a shadow is the softer the higher its caster is.
    constexpr float kSpread = 0.0055f, kFootprint = 0.12f;
    constexpr SectionPoint kSamples[] = {{1, 0.3f},     {-1, -0.3f},     {-0.3f, 1},     {0.3f, -1},
                                         {0.4f, 0.45f}, {-0.4f, -0.45f}, {-0.5f, 0.15f}, {0.5f, -0.15f}};
    constexpr int kOuterSamples = 4;
    const Vector3 right = VEC3_normalize({towardsSun.z, 0, -towardsSun.x}),
                  up = VEC3_cross(towardsSun, right);
    constexpr float kGlassShade = 0.4f;
    float hidden = 0, last = 0;
    int taken = 0;
    bool differ = false;
    for (const auto [x, y] : kSamples)
    {
        if (taken == kOuterSamples && !differ)
            break;
        const Vector3 origin = place + Vector3{y * kFootprint, 0.02f, x * kFootprint};
        const Vector3 way = towardsSun + (right * x + up * y) * kSpread;
        const float shade = site.occluders.blocks(origin, way) ? 1
                            : site.glass.blocks(origin, way)   ? kGlassShade
                                                               : 0;
        differ |= taken && shade != last;
        hidden += last = shade;
        ++taken;
    }
    return hidden / float(taken);
}

// Returns the shadows of both goals' frames, where the goals stand in the sun.
Mesh goalShadows(const Site& site, Vector3 towardsSun)
{
    constexpr float kX = (PitchModel::kGoalMouthHalfWidth + PitchModel::kPostThickness / 2) / kMetre;
    const Vector3 cast =
        Vector3{-towardsSun.x, 0, -towardsSun.z} * (PitchModel::kCrossbarHeight / kMetre / towardsSun.y);
    Mesh shadows;
    for (const float side : {-1.0f, 1.0f})
    {
        const float z = side * (site.lawn.halfLength - kLineWidth / 2);
        const Vector3 left = {-kX, 0, z}, right = {kX, 0, z};
        shadows.append(straightLine(left, left + cast)).append(straightLine(right, right + cast));
        shadows.append(straightLine(left + cast, right + cast));
    }
    return shadows.forEachVertex([&](MeshVertex& vertex)
                                 { vertex.colour.w = 1 - shadeAt(site, towardsSun, vertex.position); });
}

// Covers only the cells of the picture that hold some shade, since blending costs as much as a layer of
// grass.
Mesh shadedCells(const Picture& shade, Vector3 reach)
{
    constexpr int kCell = 8; // pixels
    const auto holdsShade = [&](int left, int top)
    {
        for (int y = std::max(top - 2, 0); y < std::min(top + kCell + 2, shade.height); ++y)
            for (int x = std::max(left - 2, 0); x < std::min(left + kCell + 2, shade.width); ++x)
                if (shade.pixels[y * shade.width + x] >> 24)
                    return true;
        return false;
    };
    const int columns = shade.width / kCell, rows = shade.height / kCell;
    return flatSheet(-reach.x, -reach.z, reach.x, reach.z, columns, rows)
        .cut(
            [&](Vector3 centre)
            {
                return !holdsShade(int((centre.x / reach.x + 1) / 2 * float(columns)) * kCell,
                                   int((centre.z / reach.z + 1) / 2 * float(rows)) * kCell);
            });
}

// Softens the picture's alpha by a 3 x 3 binomial filter.
Picture blurredAlpha(const Picture& picture)
{
    Picture result = picture;
    for (int y = 0; y < picture.height; ++y)
        for (int x = 0; x < picture.width; ++x)
        {
            std::uint32_t sum = 0;
            for (const int dy : {-1, 0, 0, 1})
                for (const int dx : {-1, 0, 0, 1})
                    sum += picture.pixels[std::clamp(y + dy, 0, picture.height - 1) * picture.width +
                                          std::clamp(x + dx, 0, picture.width - 1)] >>
                           24;
            result.pixels[y * picture.width + x] = sum / 16 << 24 | 0xFFFFFF;
        }
    return result;
}

} // namespace

std::vector<std::byte> makePitch(const Site& site, const MatchLight& light, LightCode code, Blades blades)
{
    // The blades' texture is stretched across the pitch, where the main cameras see it foreshortened.
    constexpr float kBladesAcross = 5.5f, kBladesAlong = 3.5f; // metres
    const float x = site.lawn.grassX(), z = site.lawn.grassZ();
    Mesh grass = flatSheet(-x, -z, x, z, 14, 20);
    for (MeshVertex& vertex : grass.vertices)
    {
        vertex.uv2 = {vertex.position.x / kBladesAcross, vertex.position.z / kBladesAlong};
        vertex.colour = opaque(light.grass * (groundLight(site, code, vertex.position) / kPlainTurf));
    }
    Material turf =
        groundMaterial(site.methods, blades == Blades::with ? "TwoLayers" : "Baked", {"turf", true});
    if (blades == Blades::with)
        turf.textures["Detail"] = {"detl"};
    return packModel(site.methods, {"pitch",
                                    {{surroundingGround(site, light, code).scale(kMetre),
                                      groundMaterial(site.methods, "Baked", {"dtl2"}), "track"},
                                     {grass.scale(kMetre), turf, "grass"}}});
}

std::vector<std::byte> makeLines(const Site& site, const MatchLight& light, LightCode code)
{
    constexpr Vector3 kChalk = rgb(0xE4E8DE);
    Mesh lines = markings(site.lawn);
    const Vector3 chalk = scaled(kChalk, whiteOnGround(light));
    for (MeshVertex& vertex : lines.vertices)
    {
        vertex.colour = opaque(chalk * groundLight(site, code, vertex.position));
        vertex.colour.w = 0.9f + 0.1f * layeredNoise(vertex.position.x / 5, vertex.position.z / 5, 1, 1);
    }
    const NamedShape texture = lineTexture();
    return packModel(
        site.methods,
        {"lines", {{lines.scale(kMetre), groundMaterial(site.methods, "Blended", {texture.name, true})}}},
        &texture);
}

ShadowFiles makeShadow(const Site& site, const MatchLight& light, LightCode code)
{
    constexpr int kMapWidth = 256, kMapHeight = 256, kCoverageWidth = 128, kCoverageHeight = 96;
    constexpr float kCoverageMargin = 300 / kMetre;
    constexpr Vector3 kSkyTint = {0.0f, 0.06f, 0.13f};
    const Lawn& lawn = site.lawn;
    const Vector3 sun = light.keys.front().directionFrom({});
    const auto shade = [&](Vector3 place) { return hasSunshine(code) ? shadeAt(site, sun, place) : 0; };

    const Picture coverage =
        paintPixels(kCoverageWidth, kCoverageHeight,
                    [&](float u, float v)
                    {
                        return toPixel(grey(1 - shade({(2 * v - 1) * (lawn.halfWidth + kCoverageMargin), 0,
                                                       (1 - 2 * u) * lawn.halfLength})));
                    });
    const NamedShape coverageShape = {"covr", makeShape(coverage, {})};
    ShadowFiles files = {.coverageMap = PACK_encode(writeShapeFile({&coverageShape, 1}))};

    ModelWriter file(site.methods);
    ModelSource model = {"shadow"};
    if (hasSunshine(code))
    {
        const Vector3 reach = {lawn.halfWidth + site.design.sideGap + 2, 0,
                               lawn.halfLength + site.design.endGap + 2};
        const Picture map = blurredAlpha(
            paintPixels(kMapWidth, kMapHeight,
                        [&](float u, float v) {
                            return toPixel(grey(1), shade(scaled(reach, {2 * u - 1, 0, 2 * v - 1})));
                        }));
        const Vector4 dark = {kSkyTint.x, kSkyTint.y, kSkyTint.z, 1.12f * (1 - light.shade)};
        file.addTexture("shad", makeShape(map, {}));
        file.addTexture("line", lineTexture().shape);
        model.parts = {{shadedCells(map, reach).tint(dark).scale(kMetre),
                        groundMaterial(site.methods, "Blended", {"shad", true})},
                       {goalShadows(site, sun).tint(dark).scale(kMetre),
                        groundMaterial(site.methods, "Blended", {"line", true})}};
    }
    file.add(model);
    files.model = PACK_encode(file.write());
    return files;
}

} // namespace Forge::Ground
