// Bakes the lights of content/lights into a stadium's vertices.
#pragma once

#include "forge/ground/building.h"
#include "forge/ground/occluders.h"
#include "forge/light/light.h"
#include "forge/model/model_writer.h"
#include "render/scene/match_setup.h"

namespace Forge::Ground
{

using Lights = std::array<MatchLight, std::size(kLightNames)>;

inline bool isFloodlit(LightCode code)
{
    return code == LightCode::night || code == LightCode::nightRain;
}
inline bool hasSunshine(LightCode code)
{
    return code == LightCode::sun || code == LightCode::sunset;
}

// Returns the triangles of the building that have one of these finishes.
Occluders findOccluders(const Building& building, std::initializer_list<Finish> finishes);

// Pieces of a building, ready to be lit in any light. How much sky each vertex sees is worked out once.
class Baker
{
public:
    Baker(const std::map<Piece, Mesh>& pieces, const Building& building, const Occluders& occluders);

    // Returns the parts of a model, in the game's units.
    std::vector<ModelPart> bake(const MatchLight& light, LightCode code) const;

private:
    Vector3 daylight(const MeshVertex& vertex, float openness, const MatchLight& light,
                     const IrradianceBlock& fill, bool castsShadows) const;
    Vector3 floodlight(const MeshVertex& vertex, float openness) const;

    const std::map<Piece, Mesh>& m_pieces;
    const Building& m_building;
    const Occluders& m_occluders;
    std::vector<float> m_openness; // 0 to 1, for the vertices of all pieces in their order
};

// Returns a material with the texture, which neither tests nor writes depth: for what lies on the ground.
Material groundMaterial(const Methods& methods, const std::string& method, MaterialTexture texture);
// Returns a packed file with this one model.
std::vector<std::byte> packModel(const Methods& methods, const ModelSource& model,
                                 const NamedShape* texture = nullptr);

inline Vector4 opaque(Vector3 colour)
{
    return {colour.x, colour.y, colour.z, 1};
}

} // namespace Forge::Ground
