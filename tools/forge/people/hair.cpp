#include "forge/people/hair.h"

#include "forge/model/surfaces.h"
#include "forge/people/pages.h"
#include "forge/text/lines.h"

namespace People
{

namespace
{

constexpr Vector3 kCraniumCentre = {0, 1.808f, kSkullAxisZ}, kKnot = {0, 1.815f, -0.07f};
// The shell has the texture down to here. The rest is solid strands, for tails and spikes.
constexpr float kShellShare = 0.86f;

// Returns how far a point of the scalp lies above the hairline; negative on bare skin.
float aboveHairline(const HairStyle& style, Vector3 point)
{
    struct Knot
    {
        float degrees, y;
    };
    // Around the head: forehead, temple, sideburn, over the ear, and down to the nape.
    const Knot usual[] = {{0, style.middle}, {14, style.middle}, {36, style.temples}, {54, 1.83f},
                          {64, 1.802f},      {72, 1.768f},       {82, 1.768f},        {88, 1.802f},
                          {106, 1.802f},     {122, 1.755f},      {145, 1.722f},       {180, 1.716f}};
    const Knot hanging[] = {{0, style.middle}, {30, style.temples}, {50, 1.8f},
                            {62, 1.73f},       {78, 1.685f},        {180, 1.668f}};
    const std::span<const Knot> knots =
        style.cut == HairCut::hanging ? std::span<const Knot>(hanging) : usual;
    const float degrees = std::atan2(std::abs(point.x), point.z - kSkullAxisZ) / kDegree;
    const auto next =
        std::find_if(knots.begin() + 1, knots.end() - 1, [&](Knot knot) { return knot.degrees > degrees; });
    const Knot a = next[-1], b = *next;
    constexpr float kMetresPerDegree = 0.0015f;
    const float slope = (b.y - a.y) / ((b.degrees - a.degrees) * kMetresPerDegree);
    float above =
        (point.y - mix(a.y, b.y, ramp(a.degrees, b.degrees, degrees))) / std::sqrt(1 + 0.5f * slope * slope);
    if (style.cut == HairCut::parted) // the fringe is swept to one side
        above += 0.014f * bell(point.x + 0.03f, 0.03f) * ease(0.08f, 0.11f, point.z);
    if (style.cut == HairCut::receding)
        above = std::min(above, 0.4f * (VEC3_distance(point, {0, 1.9f, 0.055f}) - 0.066f));
    return above;
}

constexpr float kPartingX = 0.034f;

float thicknessAt(const HairStyle& style, Vector3 point)
{
    float thickness = mix(style.sides, style.top, ease(1.8f, 1.875f, point.y));
    if (style.cut != HairCut::hanging)
        thickness *= mix(0.4f, 1.0f, ease(1.73f, 1.8f, point.y));
    if (style.cut == HairCut::curly)
        thickness *= 1 + 0.22f * solidNoise(point * 42, 1);
    else if (style.cut == HairCut::parted)
        thickness *= 1 - 0.5f * bell(point.x - kPartingX, 0.014f) * ease(0, 0.04f, point.z);
    else
        thickness *= 1 + 0.15f * solidNoise(point * 55, 2);
    return thickness * ease(0, 0.008f + thickness, aboveHairline(style, point));
}

// Long hair falls from the widest part of the skull, outside the ears.
Vector3 hangFrom(const Skull& skull, const HairStyle& style, const HeadRay& ray, Vector3 point)
{
    constexpr float kWidestY = 1.795f;
    if (point.y > kWidestY)
        return point;
    const Vector3 outwards = {std::sin(ray.heading), 0, std::cos(ray.heading)};
    const float overEars = 0.005f * outwards.x * outwards.x;
    Vector3 hanging = skull.hit({0, kWidestY, kSkullAxisZ}, outwards) +
                      outwards * (style.sides + overEars - 0.013f * ease(kWidestY, 1.68f, point.y));
    hanging.y = point.y;
    return mix(point, hanging, ease(40 * kDegree, 70 * kDegree, std::abs(ray.heading)));
}

// Covers the whole head. The vertices hold their height above the hairline in `uv2.u`.
Mesh fullShell(const Anatomy& anatomy, const HairStyle& style, Level level)
{
    const Skull skull({.jaw = 0.5f, .cheekbones = 0.5f});
    const float clearance = atLevel(level, {0.0016f, 0.003f, 0.005f, 0.005f});
    return headGrid(
        level,
        [&](MeshVertex& vertex, const HeadRay& ray)
        {
            const Vector3 scalp = skull.hit(ray.origin, ray.direction);
            vertex.position = scalp + ray.direction * (clearance + thicknessAt(style, scalp));
            if (style.cut == HairCut::hanging)
                vertex.position = hangFrom(skull, style, ray, vertex.position);
            // v follows the distance from the crown.
            constexpr float kLength = 0.3f, kRadius = 0.09f;
            const float fromCrown = std::acos(std::clamp(ray.direction.y, 0.0f, 1.0f)) * kRadius +
                                    std::max(1.818f - scalp.y, 0.0f);
            vertex.uv = {0.5f + ray.heading / kTurn, kShellShare * std::min(fromCrown / kLength, 1.0f)};
            vertex.uv2.u = aboveHairline(style, scalp);
            vertex.weights = headWeights(anatomy, scalp);
        });
}

Mesh tuft(std::initializer_list<Forge::LoftRing> rings, int sides, float textureWidth)
{
    return Forge::loft(rings, {.sides = sides, .steps = sides > 4 ? 2 : 1, .front = {1, 0, 0.1f}})
        .fitUv({0, kShellShare + 0.04f}, {textureWidth, 0.98f});
}

Mesh tufts(const HairStyle& style, Level level)
{
    Mesh mesh;
    const int sides = atLevel(level, {8, 4, 3, 3});
    if (style.cut == HairCut::tied)
        mesh = tuft({{kKnot + Vector3{0, 0, 0.016f}, 0.05f, 0.05f},
                     {kKnot + Vector3{0, 0, -0.012f}, 0.024f, 0.024f},
                     {kKnot + Vector3{0, -0.022f, -0.03f}, 0.046f, 0.05f},
                     {kKnot + Vector3{0, -0.07f, -0.028f}, 0.042f, 0.05f},
                     {kKnot + Vector3{0, -0.125f, -0.016f}, 0.006f, 0.006f}},
                    sides, 0.3f);
    if (style.cut == HairCut::braided && level <= Level::medium)
        for (int braid = -3; braid <= 3; braid += level == Level::high ? 1 : 2)
        {
            const Vector3 root = {0.015f * float(braid), 1.765f, -0.05f + 0.0026f * float(braid * braid)};
            mesh.append(tuft({{root, 0.014f, 0.014f},
                              {root + Vector3{0, -0.04f, -0.006f}, 0.014f, 0.014f},
                              {root + Vector3{0, -0.09f, -0.012f}, 0.007f, 0.007f}},
                             level == Level::high ? 4 : 3, 0.05f));
        }
    if (style.cut == HairCut::spiked)
    {
        const Skull skull({});
        const int spikes = atLevel(level, {60, 16, 5, 5});
        const float thickness = atLevel(level, {0.026f, 0.045f, 0.06f, 0.06f});
        for (int spike = 0; spike < spikes; ++spike)
        {
            constexpr float kGoldenAngle = 137.5f * kDegree;
            const float out = std::sqrt((float(spike) + 0.5f) / float(spikes)),
                        angle = float(spike) * kGoldenAngle;
            const Vector3 direction =
                VEC3_normalize({0.7f * out * std::sin(angle), 1, 0.2f + out * std::cos(angle)});
            const Vector3 root = skull.hit(kCraniumCentre, direction) + direction * 0.006f;
            const float length = 0.03f + 0.008f * solidNoise(root * 300);
            const Vector3 tip = root + VEC3_normalize(direction + Vector3{0, 0.7f, 0.2f}) * length;
            mesh.append(tuft({{root, thickness, thickness}, {tip, 0, 0}}, 3, 0.05f));
        }
    }
    return mesh;
}

// Returns a point's place across the strands and along them.
Uv strandCoordinates(const HairStyle& style, Vector3 point)
{
    if (style.cut == HairCut::parted && point.y > 1.82f)
        return {point.z + 0.35f * std::abs(point.x - kPartingX) + (point.x > kPartingX), point.x};
    // The others run from a pole: the whorl, the middle of the crown or the knot.
    const bool gathered = style.cut == HairCut::tied || style.cut == HairCut::braided;
    const Vector3 pole = VEC3_normalize(gathered                        ? Vector3{0, -0.25f, -1}
                                        : style.cut == HairCut::hanging ? Vector3{0, 1, 0.3f}
                                                                        : Vector3{0, 1, -0.5f});
    const Vector3 offset = point - kCraniumCentre, ahead = VEC3_cross({1, 0, 0}, pole);
    constexpr float kRadius = 0.08f;
    return {std::atan2(offset.x, VEC3_dot(offset, ahead)) * kRadius, VEC3_dot(offset, pole)};
}

// What a texel looks like in every colour.
struct Strands
{
    float brightness, alpha;
};

float strandPattern(Uv at)
{
    return 0.5f * solidNoise({at.u * 620, at.v * 28, 0}, 3) +
           0.5f * solidNoise({at.u * 150, at.v * 22, 0}, 4);
}

Strands hairStrands(const HairStyle& style, const SurfacePoint& scalp)
{
    if (scalp.uv.v > kShellShare + 0.02f)
        return {1 + 0.4f * strandPattern({scalp.uv.u / 2, scalp.uv.v / 2}), 1};
    const Vector3 at = scalp.position;
    const Uv strand = strandCoordinates(style, at);
    const bool stubby = style.top < 0.009f;
    float pattern = strandPattern(strand);
    if (style.cut == HairCut::combed || style.cut == HairCut::spiked) // short hair lies in tufts
        pattern = 0.6f * pattern + 0.5f * solidNoise({strand.u * 260, strand.v * 70, 0}, 9);
    if (stubby)
        pattern = 0.4f * pattern + 0.5f * solidNoise(at * 480, 5);
    if (style.cut == HairCut::curly)
        pattern = 0.35f - std::abs(solidNoise(at * 190, 6)) + 0.4f * solidNoise(at * 430, 7);

    const float above = aboveHairline(style, at);
    const float raggedness = style.cut == HairCut::hanging ? 0.014f : stubby ? 0.003f : 0.005f;
    float alpha = style.cover * ease(-0.003f,
                                     stubby                          ? 0.009f
                                     : style.cut == HairCut::hanging ? -0.001f
                                                                     : 0.005f,
                                     above + raggedness * pattern);
    if (style.sides < 0.006f) // the scalp shows through short sides
        alpha *= mix(0.72f + 0.15f * pattern, 1.0f, ease(1.8f, 1.85f, at.y));
    float brightness = (1 + 0.42f * pattern) * mix(0.72f, 1.0f, ease(1.76f, 1.86f, at.y));
    brightness += (0.2f + 0.25f * pattern) * bell(at.y - 1.878f, 0.014f) * !stubby; // sheen
    if (style.cut == HairCut::parted)
        brightness *=
            1 - 0.6f * bell(at.x - kPartingX, 0.002f) * ease(1.85f, 1.87f, at.y) * ease(0, 0.02f, at.z);
    if (style.cut == HairCut::braided)
    {
        constexpr float kRowWidth = 0.021f, kPlaitLength = 0.012f;
        const float row = std::abs(std::sin(strand.u / kRowWidth * kTurn / 2));
        brightness *=
            (0.5f + 0.7f * row) * (1 + 0.25f * std::sin((strand.v / kPlaitLength + row / 2) * kTurn));
        alpha *= mix(0.3f, 1.0f, ease(0.15f, 0.45f, row));
    }
    return {brightness, alpha};
}

// Returns how much of the skin the beard covers at a point.
float beardCover(const BeardStyle& style, Vector3 point)
{
    const float x = std::abs(point.x), y = point.y, inFront = ease(0.095f, 0.11f, point.z);
    const float droop = 16 * x * x;
    const float lip = band(y + droop - 1.7305f, 0.0062f, 0.004f) * ease(0.033f, 0.026f, x) * inFront;
    const float aroundMouth = ease(0.85f, 1.15f, std::hypot(x / 0.026f, (y - 1.7125f) / 0.0115f));
    const float underJaw = ease(-0.018f, 0, y - (1.662f + 0.42f * std::max(0.1f - point.z, 0.0f)));
    const float chin = ease(0.036f, 0.027f, x) * ease(1.724f, 1.716f, y) * ease(0.075f, 0.095f, point.z);
    const float cheekLine = 1.728f + 0.05f * ease(0.105f, 0.05f, point.z) + 0.008f * bell(x - 0.025f, 0.015f);
    const float cheeks = ease(0.007f, -0.007f, y - cheekLine) * ease(0.034f, 0.05f, point.z);
    return std::max(style.lip * lip,
                    std::max(style.chin * chin, style.cheeks * cheeks) * aroundMouth * underJaw);
}

std::vector<Forge::Picture> dye(const SurfaceMap& map, std::span<const Vector3> colours,
                                const std::function<Strands(const SurfacePoint&)>& strandsAt)
{
    std::vector<Forge::Picture> pictures(colours.size(), {map.width, map.height, {}});
    for (const SurfacePoint& point : map.points)
    {
        // Even black hair has a grey shine on its brightest strands.
        constexpr Vector3 kShine = {0.13f, 0.125f, 0.125f};
        const auto [brightness, alpha] = strandsAt(point);
        for (std::size_t i = 0; i < colours.size(); ++i)
            pictures[i].pixels.push_back(packTexel(
                {colours[i] * (0.8f * brightness) + kShine * std::max(brightness - 0.9f, 0.0f), alpha}));
    }
    return pictures;
}

void keepTriangles(Mesh& mesh, const std::function<bool(const MeshVertex&)>& needsVertex)
{
    std::erase_if(mesh.triangles,
                  [&](const Mesh::Triangle& triangle)
                  {
                      return std::ranges::none_of(triangle, [&](std::uint32_t index)
                                                  { return needsVertex(mesh.vertices[index]); });
                  });
}

} // namespace

HairCatalogue readHair(const Forge::Place& place)
{
    constexpr std::string_view kCuts[] = {"combed", "parted", "curly",    "long",
                                          "tied",   "spiked", "receding", "braided"};
    HairCatalogue catalogue;
    forEachLine(place, "content/people/hair.txt",
                [&](const std::vector<std::string>& words)
                {
                    const auto number = [&](std::size_t index) { return numberIn(words, index); };
                    const int id = int(number(1));
                    const auto cut = words.size() > 2 ? std::ranges::find(kCuts, words[2]) : std::end(kCuts);
                    if (words[0] == "colour")
                        catalogue.colours[id] = rgb(number(2), number(3), number(4));
                    else if (words[0] == "beard")
                        catalogue.beards[id] = {number(2), number(3), number(4), number(5)};
                    else if (words[0] == "style" && cut != std::end(kCuts))
                        catalogue.styles[id] = {
                            HairCut(cut - kCuts), number(3), number(4), number(5), number(6), number(7)};
                    else
                        throw Forge::Error("expected a colour, a beard, or a style with a known cut");
                });
    return catalogue;
}

Mesh hairShell(const Anatomy& anatomy, const HairStyle& style, Level level)
{
    constexpr float kRaggedEdge = 0.012f;
    Mesh shell = fullShell(anatomy, style, level);
    keepTriangles(shell, [](const MeshVertex& vertex) { return vertex.uv2.u > -kRaggedEdge; });
    // Where the shell stands off the head, its inside shows.
    Mesh inside = Mesh(shell).flip();
    constexpr float kSeenFromInside = 0.08f; // above the hairline
    if (style.cut != HairCut::hanging)
        keepTriangles(
            inside, [&](const MeshVertex& vertex)
            { return level <= Level::medium && style.top > 0.004f && vertex.uv2.u < kSeenFromInside; });
    // The shell comes last, since its soft edge is blended over what lies behind it.
    return inside.append(tufts(style, level).weigh(anatomy.bone("head"))).append(shell);
}

Mesh beardShell(const Anatomy& anatomy, const Face& face, const BeardStyle& style, Level level)
{
    const float clearance = level == Level::high ? 0.0007f : 0.002f;
    Mesh shell =
        headSkin(anatomy, Skull(face.figures), level,
                 [&](Vector3 point) { return clearance + style.thickness * beardCover(style, point); });
    keepTriangles(shell,
                  [&](const MeshVertex& vertex)
                  {
                      return style.thickness > 0 && vertex.position.y < 1.785f &&
                             vertex.position.z > (style.cheeks > 0 ? 0.035f : 0.08f);
                  });
    return shell;
}

std::vector<Forge::Picture> paintHair(const Anatomy& anatomy, const HairStyle& style,
                                      std::span<const Vector3> colours)
{
    const SurfaceMap map(fullShell(anatomy, {}, Level::high), kHairPage.width, kHairPage.height);
    return dye(map, colours, [&](const SurfacePoint& point) { return hairStrands(style, point); });
}

std::vector<Forge::Picture> paintBeard(const Anatomy& anatomy, const BeardStyle& style,
                                       std::span<const Vector3> colours)
{
    const int shrinking = style.thickness > 0 ? 1 : 32; // nothing is shown of a clean shave
    const SurfaceMap map(headSkin(anatomy, Skull({}), Level::high), kBeardPage.width / shrinking,
                         kBeardPage.height / shrinking);
    return dye(map, colours,
               [&](const SurfacePoint& point)
               {
                   const float pattern = solidNoise(scaled(point.position, {800, 260, 800}), 8);
                   const float cover = beardCover(style, point.position);
                   return Strands{0.8f + 0.3f * pattern, cover * (1 + (0.75f - 0.6f * cover) * pattern)};
               });
}

} // namespace People
