#include "forge/people/shirt.h"

#include "forge/model/surfaces.h"
#include "forge/people/pages.h"
#include "forge/people/shading.h"

namespace People
{

namespace
{

constexpr float kArmholeTop = 1.62f, kArmholeBottom = 1.43f; // the rings between these border the armhole
constexpr float kFront = 0.25f, kLeftSide = 0.5f;            // around a ring
// The shoulder is shaped with the arm raised sideways by this angle and then carried back to the rest pose,
// in which the arm lies inside the trunk. That also halves the distortion of an arm above the head.
constexpr float kModellingAngle = 40 * kDegree;

int trunkSides(Level level)
{
    return atLevel(level, {20, 12, 8, 8});
}

int armholeColumns(Level level)
{
    return level == Level::high ? 4 : 2;
}

struct RowRange
{
    int first, last;
};

RowRange armholeRows(const Rings& rings)
{
    const auto firstBelow = [&](float y) {
        return int(std::ranges::find_if(rings, [&](const Ring& ring) { return ring.y < y; }) - rings.begin());
    };
    return {firstBelow(kArmholeTop), firstBelow(kArmholeBottom) - 1};
}

int sleeveSides(const Anatomy& anatomy, Level level)
{
    const RowRange rows = armholeRows(anatomy.rings("shirt", level));
    return 2 * (armholeColumns(level) + rows.last - rows.first);
}

// The neckline lies lower in front than behind.
Vector3 withNeckline(Vector3 point)
{
    constexpr float kSlope = 0.3f, kNeckZ = 0.005f;
    point.y -= kSlope * (point.z - kNeckZ) * ramp(1.56f, 1.652f, point.y);
    return point;
}

Matrix44 raisedArm(const Anatomy& anatomy, float share = 1)
{
    Matrix44 matrix;
    MAT4_translate(matrix, -anatomy.joint("left_shoulder"));
    MAT4_rotatez(matrix, share * kModellingAngle / kTurn);
    MAT4_translate(matrix, anatomy.joint("left_shoulder"));
    return matrix;
}

// Undoes the raising of the left arm, as far as the vertex follows the arm. The collar bone follows it by
// half (RMPLAYER_halveShoulders).
void lowerArm(const Anatomy& anatomy, MeshVertex& vertex)
{
    const int collar = anatomy.bone("left_collar"), shoulder = anatomy.bone("left_shoulder"),
              upperArm = anatomy.bone("left_upper_arm");
    Matrix44 blended;
    blended.Scale(0, 0, 0, 0);
    for (const auto& [bone, quarters] : Forge::quantise(vertex.weights))
    {
        const float following = bone == collar ? 0.5f : bone == shoulder || bone == upperArm ? 1.0f : 0.0f;
        const Matrix44 raised = raisedArm(anatomy, following);
        for (int row = 0; row < 4; ++row)
            for (int column = 0; column < 4; ++column)
                blended[row][column] += raised[row][column] * float(quarters) / Forge::kMixtureSteps;
    }
    blended.Invert();
    const Vector3 tip = MAT4_transformpoint(vertex.position + vertex.normal, blended);
    vertex.position = MAT4_transformpoint(vertex.position, blended);
    vertex.normal = VEC3_normalize(tip - vertex.position);
}

// Returns the trunk's vertices around the left armhole: from the armpit over the front to the top and back.
std::vector<std::uint32_t> armholeLoop(Level level, RowRange rows)
{
    const int stride = trunkSides(level) + 1, side = trunkSides(level) / 2, half = armholeColumns(level) / 2;
    std::vector<std::uint32_t> loop;
    int row = rows.last, column = side;
    const auto walk = [&](int steps, int down, int right)
    {
        for (int step = 0; step < steps; ++step, row += down, column += right)
            loop.push_back(std::uint32_t(row * stride + column));
    };
    walk(half, 0, -1);
    walk(rows.last - rows.first, -1, 0);
    walk(2 * half, 0, 1);
    walk(rows.last - rows.first, 1, 0);
    walk(half, 0, -1);
    return loop;
}

void openArmhole(const Anatomy& anatomy, Mesh& trunk, const std::vector<std::uint32_t>& loop, Level level,
                 RowRange rows)
{
    const int stride = trunkSides(level) + 1;
    const auto inHole = [&](std::uint32_t index)
    {
        const int row = int(index) / stride, column = int(index) % stride;
        return row >= rows.first && row <= rows.last &&
               std::abs(column - trunkSides(level) / 2) <= armholeColumns(level) / 2;
    };
    std::erase_if(trunk.triangles,
                  [&](const Mesh::Triangle& triangle) { return std::ranges::all_of(triangle, inHole); });

    const Mesh square = trunk;
    const float rounding = level == Level::high ? 0.4f : 0.15f;
    constexpr float kMostOfCollar = 0.5f;
    for (std::size_t i = 0; i < loop.size(); ++i)
    {
        MeshVertex& vertex = trunk.vertices[loop[i]];
        const MeshVertex between =
            mixVertices(square.vertices[loop[(i + 1) % loop.size()]],
                        square.vertices[loop[(i + loop.size() - 1) % loop.size()]], 0.5f);
        vertex = mixVertices(vertex, between, rounding);
        // Only the top follows a raised arm, and little, or the name and the number would be distorted.
        const float height = ramp(kArmholeBottom, kArmholeTop, vertex.position.y);
        vertex.weights = Forge::mixWeights(anatomy.on("chest"), anatomy.on("left_collar"),
                                           kMostOfCollar * ease(0.2f, 0.8f, height));
    }
}

// Returns the weights at a share of the way from the armhole to the sleeve. The collar bone, which follows
// the arm by half, lies between them: the cloth then bends in two places and keeps its width.
BoneWeights shoulderWeights(const Anatomy& anatomy, const BoneWeights& armhole, const BoneWeights& sleeve,
                            float along)
{
    constexpr float kOnCollar = 0.3f, kOnSleeve = 0.8f;
    const BoneWeights collar = anatomy.on("left_collar");
    return along < kOnCollar ? Forge::mixWeights(armhole, collar, along / kOnCollar)
                             : Forge::mixWeights(collar, sleeve, ramp(kOnCollar, kOnSleeve, along));
}

// Bridges the armhole and the first ring of the raised sleeve with curves that swell over the deltoid.
Mesh shoulder(const Anatomy& anatomy, const Mesh& trunk, const std::vector<std::uint32_t>& loop, Level level)
{
    const Rings rings = anatomy.rings("short_sleeve", level);
    const Mesh sleeve =
        weighed(tube(rings, int(loop.size())), anatomy, &Anatomy::armWeights).transform(raisedArm(anatomy));
    const Vector3 upTheArm = {-std::sin(kModellingAngle), std::cos(kModellingAngle), 0};
    return Forge::grid(int(loop.size()), atLevel(level, {4, 2, 2, 1}),
                       [&](MeshVertex& vertex)
                       {
                           const auto column = std::size_t(std::lround(vertex.uv.u * float(loop.size())));
                           const MeshVertex& start = trunk.vertices[loop[column % loop.size()]];
                           const MeshVertex& end = sleeve.vertices[column];
                           const float along = vertex.uv.v;
                           const Vector3 control =
                               end.position +
                               upTheArm * (0.52f * VEC3_distance(start.position, end.position));
                           vertex.position = mix(mix(start.position, control, along),
                                                 mix(control, end.position, along), along);
                           vertex.weights = shoulderWeights(anatomy, start.weights, end.weights, along);
                           vertex.normal = end.normal;
                       });
}

// Returns the front or the back of a mirrored half, with its texture coordinates mirrored too.
Mesh mirrorUv(Mesh half, bool front)
{
    std::erase_if(half.triangles,
                  [&](const Mesh::Triangle& triangle)
                  {
                      const auto inFront = [&](std::uint32_t index)
                      { return half.vertices[index].uv.u < kLeftSide - 1e-3f; };
                      return std::ranges::any_of(triangle, inFront) != front;
                  });
    return half.forEachVertex([&](MeshVertex& vertex)
                              { vertex.uv.u = (front ? kLeftSide : 3 * kLeftSide) - vertex.uv.u; });
}

// A strip on or around the shirt. u runs around the neck and v across the strip.
Mesh collarStrip(const Anatomy& anatomy, int columns, int rows, const std::function<Vector3(Uv)>& pointAt)
{
    return Forge::grid(columns, rows, [&](MeshVertex& vertex) { vertex.position = pointAt(vertex.uv); })
        .weigh(anatomy.bone("chest"));
}

float neckHeight(const Anatomy& anatomy)
{
    return anatomy.rings("shirt", Level::high).front().y;
}

// Returns how far below the neckline the edge of a V-neck lies, at a place around the neck.
float vNeckDepth(float around)
{
    constexpr float kDepth = 0.07f, kHalfOpening = 0.15f;
    const float share = ramp(kHalfOpening, 0, std::abs(around - kFront));
    return kDepth * share * share * share;
}

} // namespace

Mesh shirtTrunk(const Anatomy& anatomy, Level level)
{
    Rings rings = anatomy.rings("shirt", level);
    if (level == Level::high)
        rings = withHem(rings, 0.02f);
    return weighed(tube(rings, trunkSides(level)), anatomy, &Anatomy::trunkWeights)
        .forEachVertex(
            [&](MeshVertex& vertex)
            {
                // The top of the shoulders is nearly flat, and needs more of the texture than its height
                // says.
                constexpr float kTopShare = 0.1f, kShoulderHeight = 1.595f;
                vertex.uv.v =
                    mix(vertex.uv.v, ramp(rings[0].y, kShoulderHeight, vertex.position.y), kTopShare);
                vertex.position = withNeckline(vertex.position);
            });
}

Mesh shirt(const Anatomy& anatomy, Level level)
{
    const RowRange rows = armholeRows(anatomy.rings("shirt", level));
    const std::vector<std::uint32_t> loop = armholeLoop(level, rows);
    Mesh trunk = shirtTrunk(anatomy, level);
    openArmhole(anatomy, trunk, loop, level, rows);
    const Mesh leftShoulder =
        kSleeveArea.fit(shoulder(anatomy, trunk, loop, level).fitUv({}, {1, kShoulderShare}));

    // The left half is mirrored, and the right half then gets its own half of the texture.
    Mesh leftHalf = trunk.cut([](Vector3 centre) { return centre.x < 0; });
    Mesh rightHalf = anatomy.mirrored(leftHalf);
    rightHalf = mirrorUv(rightHalf, true).append(mirrorUv(rightHalf, false));
    Mesh whole = kShirtArea.fit(leftHalf.append(rightHalf)).append(anatomy.bothSides(leftShoulder));
    return whole.smoothNormals().forEachVertex(
        [&](MeshVertex& vertex)
        {
            if (vertex.position.x > 0)
                return lowerArm(anatomy, vertex);
            Mesh single = anatomy.mirrored({{vertex}});
            lowerArm(anatomy, single.vertices[0]);
            vertex = anatomy.mirrored(single).vertices[0];
        });
}

Mesh leftSleeve(const Anatomy& anatomy, Level level, Sleeve sleeve)
{
    const bool isShort = sleeve == Sleeve::shortOne;
    Rings rings = anatomy.rings(isShort ? "short_sleeve" : "long_sleeve", level);
    if (level == Level::high)
        rings = withHem(rings, isShort ? 0.018f : 0.008f);
    else if (!isShort) // it is worn over the short sleeve
        rings[0] = rings[0].grown(0.002f);
    Mesh mesh = weighed(tube(rings, sleeveSides(anatomy, level)), anatomy, &Anatomy::armWeights);
    return isShort ? kSleeveArea.fit(mesh.fitUv({0, kShoulderShare}, {1, 1})) : kLongSleeveArea.fit(mesh);
}

Mesh captainsArmband(const Anatomy& anatomy, Level level)
{
    const Rings rings = {anatomy.ringAt("long_sleeve", 1.455f).grown(0.004f),
                         anatomy.ringAt("long_sleeve", 1.405f).grown(0.003f)};
    return areaOf(Swatch::armband)
        .fill(weighed(tube(rings, sleeveSides(anatomy, level)), anatomy, &Anatomy::armWeights));
}

Vector3 onShirt(const Anatomy& anatomy, float around, float y, float lift)
{
    constexpr float kSlopeBelowNeck = 1.6f; // above this height the cloth faces upwards as much as outwards
    return withNeckline(anatomy.ringAt("shirt", y).grown(lift).point(around)) +
           Vector3{0, lift * ramp(kSlopeBelowNeck - 0.05f, kSlopeBelowNeck, y), 0};
}

Mesh neckBand(const Anatomy& anatomy, Level level, float height)
{
    const float top = neckHeight(anatomy);
    const Ring neck = anatomy.ringAt("shirt", top);
    const auto pointAt = [&](Uv at)
    {
        const Vector3 rim = withNeckline(neck.grown(0.002f).point(at.u)) + Vector3{0, height, 0};
        if (at.v == 1)
            return onShirt(anatomy, at.u, top - 0.007f, 0.0015f);
        return at.v > 0 ? rim
                        : withNeckline(neck.grown(-0.012f).point(at.u)) + Vector3{0, height - 0.002f, 0};
    };
    return kCollarArea.fit(collarStrip(anatomy, trunkSides(level), 2, pointAt));
}

Mesh foldedCollar(const Anatomy& anatomy, float gap)
{
    const float top = neckHeight(anatomy);
    const Ring neck = anatomy.ringAt("shirt", top);
    const auto pointAt = [&](Uv at)
    {
        // It stands up behind and lies down towards its two points, which spread apart.
        const float towardsPoints = std::pow(std::abs(2 * at.u - 1), 4.0f);
        const float opening = gap / 2 + 0.05f * at.v * at.v * (1 - 2 * gap);
        const float around = kFront + mix(opening, 1 - opening, at.u);
        const Vector3 fold = withNeckline(neck.grown(0.004f).point(around)) +
                             Vector3{0, mix(0.024f, 0.006f, towardsPoints), 0};
        const Vector3 edge = onShirt(anatomy, around, top - mix(0.009f, 0.036f, towardsPoints),
                                     mix(0.003f, 0.008f, towardsPoints));
        return at.v == 0 ? withNeckline(neck.grown(-0.008f).point(around)) : at.v < 1 ? fold : edge;
    };
    return kCollarArea.fit(collarStrip(anatomy, 20, 2, pointAt));
}

Mesh placket(const Anatomy& anatomy)
{
    constexpr float kHalfWidth = 0.014f, kLength = 0.11f;
    const float top = neckHeight(anatomy);
    const auto pointAt = [&](Uv at)
    {
        return onShirt(anatomy, kFront, top - kLength * at.v, 0.003f) +
               Vector3{kHalfWidth * (2 * at.u - 1), 0, 0};
    };
    return areaOf(Swatch::trim).fill(collarStrip(anatomy, 1, 5, pointAt));
}

Mesh vNeckBand(const Anatomy& anatomy)
{
    const float top = neckHeight(anatomy);
    const auto pointAt = [&](Uv at)
    {
        const float depth = vNeckDepth(at.u), width = 0.007f + 0.27f * depth;
        const Vector3 upper = onShirt(anatomy, at.u, top - depth, 0.006f);
        if (at.v == 1)
            return onShirt(anatomy, at.u, top - depth - width, depth > 0 ? 0.005f : 0.001f);
        return at.v > 0 ? upper : onShirt(anatomy, at.u, top - depth, depth > 0.002f ? 0.001f : -0.008f);
    };
    return kCollarArea.fit(collarStrip(anatomy, 40, 2, pointAt));
}

Mesh vNeckSkin(const Anatomy& anatomy)
{
    const float top = neckHeight(anatomy);
    const auto pointAt = [&](Uv at)
    {
        const float around = kFront + 0.125f * (2 * at.u - 1);
        if (at.v == 0)
            return withNeckline(anatomy.ringAt("shirt", top).grown(-0.022f).point(around)) +
                   Vector3{0, 0.018f, 0};
        return onShirt(anatomy, around, top - vNeckDepth(around) * ramp(0.2f, 1, at.v), 0.003f);
    };
    // It is lit like the neck, which it continues.
    const auto likeNeck = [](MeshVertex& vertex) {
        vertex.normal = VEC3_normalize({12 * vertex.position.x, 0.45f * vertex.uv.v, 1});
    };
    return kThroatArea.fit(collarStrip(anatomy, 10, 5, pointAt).forEachVertex(likeNeck));
}

} // namespace People
