// Turns a mesh into what one draw of a render method takes: vertex streams, 16-bit indices and skinning
// entries. For the model writer.
#pragma once

#include "forge/method/method.h"
#include "forge/model/mesh.h"
#include "qvgl/program/skinning.h"

namespace Forge
{

struct MeshDraw
{
    std::vector<std::uint32_t> vertices; // indices into the mesh
    std::vector<std::uint16_t> indices;  // into `vertices`
    std::vector<Mixture> mixtures;       // those of three bones first, then two, then one

    QVGL::SkinningCounts skinningCounts() const;
    std::vector<QVGL::SkinningEntry> skinningEntries() const;
    // Returns the vertices in the stream's layout. `variant` is the mesh or one with the same weights.
    std::vector<std::byte> encode(const Mesh& variant, const VertexStream& stream) const;
};

// Divides the triangles into as many draws as 16-bit indices and the palette need. A capacity of 0 ignores
// the weights.
std::vector<MeshDraw> splitIntoDraws(const Mesh& mesh, std::size_t paletteCapacity);

} // namespace Forge
