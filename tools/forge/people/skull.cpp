#include "forge/people/skull.h"

#include "forge/model/surfaces.h"
#include "forge/people/shading.h"

namespace People
{

namespace
{

using enum Level;

struct GridColumn
{
    float degrees; // from straight ahead
    Level coarsest;
};
constexpr GridColumn kColumns[] = {{0, low},    {3, high},     {6, high},    {9.5f, medium}, {13, high},
                                   {17, high},  {21, high},    {25, medium}, {30, high},     {37, high},
                                   {47, low},   {59, high},    {73, medium}, {88, high},     {105, low},
                                   {123, high}, {142, medium}, {161, high},  {180, low}};

// Rays point upwards at the crown, and downwards in front so that they reach under the chin.
struct GridRow
{
    float y, pitchInFront, pitchBehind; // of the origin; degrees
    Level coarsest;
};
constexpr float kLipGap = 0.0003f; // on either side of the mouth's line
constexpr GridRow kRows[] = {{1.81f, 90, 90, low},
                             {1.81f, 74, 74, high},
                             {1.81f, 59, 59, medium},
                             {1.81f, 45, 45, low},
                             {1.81f, 33, 33, high},
                             {1.81f, 22, 22, medium},
                             {1.81f, 12, 12, high},
                             {1.818f, 0, 0, high},
                             {1.809f, 0, 0, low},
                             {1.801f, 0, 0, high},
                             {1.794f, 0, 0, high},
                             {1.787f, 0, 0, medium},
                             {1.78f, 0, 0, high},
                             {1.773f, 0, 0, high},
                             {1.764f, 0, 0, high},
                             {1.756f, 0, 0, high},
                             {1.749f, 0, 0, low},
                             {1.743f, 0, 0, high},
                             {1.738f, 0, 0, medium},
                             {1.731f, 0, 0, high},
                             {1.724f, 0, 0, high},
                             {1.719f, 0, 0, high},
                             {kMouthHeight + kLipGap, 0, 0, medium},
                             {kMouthHeight - kLipGap, 0, 0, high},
                             {1.71f, 0, 0, high},
                             {1.704f, 0, 0, medium},
                             {1.703f, -4, -4, high},
                             {1.702f, -9, -8, high},
                             {1.701f, -15, -12, low},
                             {1.7f, -21, -17, medium},
                             {1.697f, -27, -22, high},
                             {1.692f, -33, -26, low},
                             {1.675f, -36, -26, high},
                             {1.655f, -36, -22, high},
                             {1.625f, -34, -10, low}};

float smoothMinimum(float a, float b, float blend)
{
    const float overlap = std::max(blend - std::abs(a - b), 0.0f);
    return std::min(a, b) - overlap * overlap / (4 * blend);
}

float distanceToEllipsoid(Vector3 offset, Vector3 radii)
{
    const Vector3 inverse = {1 / radii.x, 1 / radii.y, 1 / radii.z}, unit = scaled(offset, inverse);
    const float length = VEC3_length(unit);
    return length > 0 ? length * (length - 1) / VEC3_length(scaled(unit, inverse)) : -radii.x;
}

constexpr Vector3 ball(float radius)
{
    return {radius, radius, radius};
}

} // namespace

Skull::Skull(const FaceFigures& face)
{
    const Vector3 cranium = {0, 1.808f, kSkullAxisZ};
    const Vector3 jawCorner = {0.043f + 0.005f * face.jaw, 1.716f - 0.003f * face.jaw, 0.046f};
    const Vector3 chin = {0.009f + 0.003f * face.jaw, 1.684f - 0.004f * face.chin,
                          0.116f + 0.003f * face.chin};
    const Vector3 noseRoot = {0, 1.792f, 0.1285f + 0.003f * face.noseProminence};
    const Vector3 noseTip = {0, 1.752f, 0.148f + 0.004f * face.noseProminence};
    const float lip = 0.0012f * face.lips, noseSpread = 0.0032f * face.noseWidth;
    m_lumps = {
        {cranium, {0.076f, 0.089f, 0.099f}, 1},
        {{0, 1.842f, 0.03f}, {0.066f, 0.046f, 0.078f}, 0.008f},                          // top of the head
        {{0, 1.828f, 0.088f}, {0.054f, 0.046f, 0.044f}, 0.012f},                         // forehead
        {{0, 1.754f, 0.072f}, {0.065f + 0.002f * face.jaw, 0.07f, 0.058f}, 0.012f},      // cheeks
        {{0.03f, 1.735f, 0.094f}, {0.024f, 0.03f, 0.025f}, 0.016f},                      // beside the mouth
        {jawCorner, ball(0.013f), 0.022f, chin - jawCorner, 1.05f},                      // jaw
        {{0, 1.706f, 0.078f}, {0.04f, 0.032f, 0.044f}, 0.014f},                          // under the jaw
        {{0.044f + 0.002f * face.cheekbones, 1.763f, 0.092f + 0.004f * face.cheekbones}, // cheekbone
         {0.018f, 0.013f, 0.022f},
         0.016f},
        {{0.01f, 1.805f, 0.127f + 0.002f * face.brow}, ball(0.008f), 0.014f, {0.035f, 0.001f, -0.014f}},
        {{0, 1.72f, 0.112f}, {0.029f, 0.026f, 0.025f + lip}, 0.012f}, // around the mouth
        {{0.031f, 1.788f, 0.142f - 0.002f * face.brow}, {0.022f, 0.011f, 0.015f}, 0.012f, {}, 1, true},
        {kEyeCentre - Vector3{0, 0, 0.0015f}, {0.018f, 0.0125f, 0.0125f}, 0.004f},
        {noseRoot, {0.0064f + 0.3f * noseSpread, 0.006f, 0.0055f}, 0.012f, noseTip - noseRoot, 1.5f},
        {{0.0105f + noseSpread, 1.7475f, 0.137f}, {0.0065f, 0.0065f, 0.009f}, 0.008f},       // nostril
        {{0, 1.7195f, 0.134f + lip}, {0.022f, 0.0048f + lip, 0.007f}, 0.004f},               // upper lip
        {{0, 1.7098f, 0.133f + lip}, {0.019f, 0.0052f + lip, 0.007f}, 0.003f},               // lower lip
        {{0, 1.74f, 0.02f}, {0.054f, 0.055f, 0.054f}, 0.014f, {0, -0.15f, -0.002f}, 1.17f}}; // neck
}

float Skull::distance(Vector3 point) const
{
    point.x = std::abs(point.x);
    float result = 1;
    for (const Lump& lump : m_lumps)
    {
        const Vector3 offset = point - lump.centre;
        const float reach = VEC3_dot(lump.reach, lump.reach);
        const float along = reach > 0 ? std::clamp(VEC3_dot(offset, lump.reach) / reach, 0.0f, 1.0f) : 0;
        const float own =
            distanceToEllipsoid(offset - lump.reach * along, lump.radii * mix(1.0f, lump.endScale, along));
        if (&lump == m_lumps.data())
            result = own;
        else
            result = lump.hollow ? -smoothMinimum(-result, own, lump.blend)
                                 : smoothMinimum(result, own, lump.blend);
    }
    return result;
}

Vector3 Skull::hit(Vector3 origin, Vector3 direction) const
{
    constexpr int kHalvings = 14;
    float inside = 0, outside = 0.16f;
    for (int i = 0; i < kHalvings; ++i)
    {
        const float middle = (inside + outside) / 2;
        (distance(origin + direction * middle) < 0 ? inside : outside) = middle;
    }
    return origin + direction * inside;
}

Vector3 Skull::softNormal(Vector3 point) const
{
    constexpr float kReach = 0.008f;
    const auto slope = [&](Vector3 step) { return distance(point + step) - distance(point - step); };
    return VEC3_normalize({slope({kReach, 0, 0}), slope({0, kReach, 0}), slope({0, 0, kReach})});
}

float Skull::openness(Vector3 point, Vector3 normal) const
{
    constexpr float kNear = 0.012f, kFar = 0.026f;
    const float here = distance(point);
    const auto freeShare = [&](float reach)
    { return std::clamp((distance(point + normal * reach) - here) / reach, 0.0f, 1.0f); };
    return (freeShare(kNear) + freeShare(kFar)) / 2;
}

Mesh headGrid(Level level, const std::function<void(MeshVertex&, const HeadRay&)>& vertexAt)
{
    constexpr int kHalf = int(std::size(kColumns)) - 1, kLastRow = int(std::size(kRows)) - 1;
    std::vector<int> columns, rows; // columns count from the middle of the face
    for (int column = -kHalf; column <= kHalf; ++column)
        if (kColumns[std::abs(column)].coarsest >= level)
            columns.push_back(column);
    for (int row = 0; row <= kLastRow; ++row)
        if (kRows[row].coarsest >= level)
            rows.push_back(row);

    const auto pick = [](const std::vector<int>& from, float share)
    { return from[std::size_t(std::lround(share * float(from.size() - 1)))]; };
    return Forge::grid(
        int(columns.size()) - 1, int(rows.size()) - 1,
        [&](MeshVertex& vertex)
        {
            const int column = pick(columns, vertex.uv.u), rowNumber = pick(rows, vertex.uv.v);
            const GridRow& row = kRows[rowNumber];
            const float heading = std::copysign(kColumns[std::abs(column)].degrees, float(column)) * kDegree;
            const float pitch = mix(row.pitchBehind, row.pitchInFront, (1 + std::cos(heading)) / 2) * kDegree;
            const float outwards = rowNumber ? std::cos(pitch) : 0;
            const float across = std::abs(column) == kHalf ? 0 : std::sin(heading);
            vertex.uv = {float(column + kHalf) / (2 * kHalf), float(rowNumber) / kLastRow};
            vertexAt(vertex, {{0, row.y, kSkullAxisZ},
                              {outwards * across, std::sin(pitch), outwards * std::cos(heading)},
                              heading,
                              vertex.uv,
                              row.y < kMouthHeight});
        });
}

BoneWeights headWeights(const Anatomy& anatomy, Vector3 point)
{
    // The head ends at a plane that rises from under the chin to the nape.
    constexpr float kChinY = 1.655f, kChinZ = 0.12f, kRise = 0.42f;
    const float aboveJaw = point.y - (kChinY + (kChinZ - point.z) * kRise);
    const BoneWeights neck =
        Forge::mixWeights(anatomy.on("chest"), anatomy.on("neck"), ramp(1.635f, 1.69f, point.y));
    return Forge::mixWeights(neck, anatomy.on("head"), ramp(-0.04f, 0.005f, aboveJaw));
}

} // namespace People
