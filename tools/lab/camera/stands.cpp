#include "lab/camera/stands.h"

#include "forge/ground/building.h"
#include "geom2d/measure.h"

namespace Lab
{

Stands::Stands()
{
    using namespace Forge::Ground;
    const Forge::Place place(".", ".");
    const Lawn lawn = readLawn(place);
    const auto add = [&](int ground, const std::map<Piece, Forge::Mesh>& pieces)
    {
        for (const auto& [piece, mesh] : pieces)
            for (const auto& [a, b, c] : mesh.triangles)
            {
                const Vector3 corner = mesh.vertices[a].position;
                m_triangles.push_back({corner * kMetre, (mesh.vertices[b].position - corner) * kMetre,
                                       (mesh.vertices[c].position - corner) * kMetre,
                                       piece.group.ends_with("STDCULLL_"), ground});
            }
    };
    for (const std::string& source : place.list(kGroundFolder, ".ground"))
    {
        Building building;
        const Design design = readDesign(place, source);
        addStands(building, design, lawn);
        add(design.number, building.structure);
        add(design.number, building.crowd);
    }
}

int Stands::findObstacle(const CameraView& view, bool openPlay, Vector3 point) const
{
    const Vector3 way = point - view.position, ahead = VEC3_normalize(view.target - view.position);
    const float depth = VEC3_dot(way, ahead);
    const float nearest = depth > 0 ? view.near / depth : 1; // as a share of the way
    const auto found =
        std::ranges::find_if(m_triangles,
                             [&](const Triangle& triangle)
                             {
                                 if (openPlay && triangle.hiddenInOpenPlay)
                                     return false;
                                 const Vector3 across = VEC3_cross(way, triangle.edge2);
                                 const float facing = VEC3_dot(triangle.edge1, across);
                                 if (facing <= 0) // seen from behind, where it isn't drawn
                                     return false;
                                 const Vector3 offset = view.position - triangle.corner,
                                               normal = VEC3_cross(offset, triangle.edge1);
                                 const float u = VEC3_dot(offset, across), v = VEC3_dot(way, normal),
                                             share = VEC3_dot(triangle.edge2, normal) / facing;
                                 return u >= 0 && v >= 0 && u + v <= facing && share > nearest && share < 1;
                             });
    return found == m_triangles.end() ? 0 : found->ground;
}

} // namespace Lab
