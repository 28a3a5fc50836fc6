#include "forge/ground/baking.h"

#include "system/angle.h"
#include "system/pack.h"

namespace Forge::Ground
{

namespace
{

// Rays start this far from their surface, which would otherwise shade itself.
constexpr float kRayOffset = 0.35f;

// Returns the share of rays that leave the stadium, weighted by their cosine to the normal.
float measureOpenness(const MeshVertex& vertex, const Occluders& occluders)
{
    constexpr int kRays = 20;
    constexpr float kGoldenTurn = 0.381966f;
    const Vector3 origin = vertex.position + vertex.normal * kRayOffset;
    int open = 0;
    for (int ray = 0; ray < kRays; ++ray)
    {
        // The normal plus an even sample of the unit sphere is a cosine-weighted direction.
        const float y = (float(ray) + 0.5f) * 2 / kRays - 1, level = std::sqrt(1 - y * y);
        const SineCosine heading = MATH_sincos(float(ray) * kGoldenTurn);
        open += !occluders.blocks(origin, vertex.normal * 1.01f +
                                              Vector3{heading.sine * level, y, heading.cosine * level});
    }
    return float(open) / kRays;
}

Material materialOf(const Piece& piece)
{
    Material material = {piece.method, {{"Texture", {piece.texture}}}};
    if (piece.texture == kBoardsTexture)
    {
        // The stadium module finds these variables by their scope, and scrolls the pages.
        material.textures["Detail"] = {"seam"};
        material.values = {{"UVOffset0", {0}}, {"UVOffset1", {0}}};
        material.scope = piece.group + "boards";
    }
    return material;
}

} // namespace

Occluders findOccluders(const Building& building, std::initializer_list<Finish> finishes)
{
    Mesh all;
    for (const auto& [piece, mesh] : building.structure)
        if (std::ranges::count(finishes, piece.finish))
            all.append(mesh);
    return Occluders(all);
}

Baker::Baker(const std::map<Piece, Mesh>& pieces, const Building& building, const Occluders& occluders)
    : m_pieces(pieces), m_building(building), m_occluders(occluders)
{
    for (const auto& [piece, mesh] : pieces)
        for (const MeshVertex& vertex : mesh.vertices)
            m_openness.push_back(piece.finish == Finish::outside ? 1 : measureOpenness(vertex, occluders));
}

Vector3 Baker::daylight(const MeshVertex& vertex, float openness, const MatchLight& light,
                        const IrradianceBlock& fill, bool castsShadows) const
{
    constexpr float kBounced = 0.62f; // the share of the sky's light that reaches a closed corner
    constexpr float kFillGain = 1.25f;
    constexpr Vector3 kJitters[] = {{0.5f, 0.3f, -0.5f}, {-0.5f, 0.3f, 0.5f}, {0, 0.8f, 0}};
    const Vector4 sky = IRRAD_evaluateBlock(fill, vertex.normal);
    // Light from below comes from concrete and people as much as from the grass, so its green is taken out.
    const Vector3 ambient =
        mix({sky.x, sky.y, sky.z}, grey(sky.y), ease(0.5f, -0.5f, vertex.normal.y) * 0.8f);
    Vector3 sum = ambient * (kFillGain * std::lerp(kBounced, 1.0f, openness));
    for (const KeyLight& key : light.keys)
    {
        const Vector3 towards = key.directionFrom({});
        const float cosine = VEC3_dot(vertex.normal, towards);
        if (cosine <= 0)
            continue;
        float seen = castsShadows ? 0 : openness;
        for (const Vector3 jitter : kJitters)
            if (castsShadows &&
                !m_occluders.blocks(vertex.position + vertex.normal * kRayOffset + jitter, towards))
                seen += 1.0f / std::size(kJitters);
        sum += key.colour * (cosine * seen);
    }
    return sum;
}

// The floodlights are aimed at the pitch, so the stands get only their spill, and less of it the higher they
// are.
Vector3 Baker::floodlight(const MeshVertex& vertex, float openness) const
{
    constexpr float kLeftAtTop = 0.35f, kLowestFade = 18; // metres over which even a low stand fades
    const Vector3 place = vertex.position;
    const float fade =
        std::lerp(1.0f, kLeftAtTop, std::min(place.y / std::max(m_building.height, kLowestFade), 1.0f));
    const Vector3 towardsLamps =
        VEC3_normalize(Vector3{-place.x, std::max(50 - 2 * place.y, -20.0f), -place.z});
    const float facing = 0.62f + 0.38f * VEC3_dot(vertex.normal, towardsLamps);
    return Vector3{0.95f, 0.98f, 1} * (fade * facing * std::lerp(0.7f, 1.15f, openness));
}

std::vector<ModelPart> Baker::bake(const MatchLight& light, LightCode code) const
{
    // Beyond the stadium a city lights its houses from the streets, and its sky from below.
    constexpr Vector3 kCitySky = {0.22f, 0.23f, 0.30f}, kStreetLight = {0.34f, 0.26f, 0.16f};
    constexpr float kStreetLightReach = 30; // metres upwards
    constexpr float kHazeDistance = 800;    // metres
    const bool night = isFloodlit(code);
    const IrradianceBlock fill = light.fillLight();
    const auto lightOn = [&](const MeshVertex& vertex, Finish finish, float openness)
    {
        const Vector3 lit =
            night ? floodlight(vertex, openness) : daylight(vertex, openness, light, fill, hasSunshine(code));
        switch (finish)
        {
        case Finish::outside:
            return night ? kCitySky + kStreetLight * std::max(1 - vertex.position.y / kStreetLightReach, 0.0f)
                         : lit;
        case Finish::glass:
            return night ? lit * 0.8f : mix(light.skyHorizon, grey(1), 0.35f) * 0.95f;
        case Finish::windows:
            return night ? Vector3{0.9f, 0.86f, 0.78f} : mix(lit, grey(0.9f), 0.4f);
        case Finish::lamp:
            return night ? grey(2) : lit * 0.9f;
        case Finish::luminous:
            return grey(0.97f);
        default:
            return lit;
        }
    };

    std::vector<ModelPart> parts;
    auto openness = m_openness.begin();
    for (const auto& [piece, unlit] : m_pieces)
    {
        Mesh mesh = unlit;
        for (MeshVertex& vertex : mesh.vertices)
        {
            const Vector3 colour = scaled(lightOn(vertex, piece.finish, *openness++),
                                          {vertex.colour.x, vertex.colour.y, vertex.colour.z});
            const float haze =
                piece.finish == Finish::outside ? VEC3_length(vertex.position) / kHazeDistance : 0;
            vertex.colour = opaque(mix(colour, light.skyHorizon * 1.2f, haze));
            vertex.uv2 = vertex.uv;
        }
        mesh.scale(kMetre);
        // Pieces that differ only in their finish follow each other, and are one draw.
        if (!parts.empty() && parts.back().group == piece.group &&
            parts.back().material.method == piece.method &&
            parts.back().material.textures.at("Texture").name == piece.texture)
            parts.back().mesh.append(mesh);
        else
            parts.push_back({std::move(mesh), materialOf(piece), piece.group});
    }
    return parts;
}

Material groundMaterial(const Methods& methods, const std::string& method, MaterialTexture texture)
{
    Material material = {
        .method = method, .textures = {{"Texture", texture}}, .state = methods.at(method).state};
    material.state->SetZWritesEnable(false);
    material.state->SetDepthTestMethod(GpuCompare::always);
    material.state->SetCullEnable(false);
    return material;
}

std::vector<std::byte> packModel(const Methods& methods, const ModelSource& model, const NamedShape* texture)
{
    ModelWriter file(methods);
    if (texture)
        file.addTexture(texture->name, texture->shape);
    file.add(model);
    return PACK_encode(file.write());
}

} // namespace Forge::Ground
