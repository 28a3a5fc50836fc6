// The triangles that cast shadows, in a bounding volume hierarchy for casting rays.
#pragma once

#include "forge/model/mesh.h"

namespace Forge::Ground
{

class Occluders
{
public:
    explicit Occluders(const Mesh& mesh);

    // Returns whether the ray meets a triangle, from either side.
    bool blocks(Vector3 origin, Vector3 direction) const;

private:
    struct Triangle
    {
        Vector3 corner, edge1, edge2;

        Vector3 centre() const { return corner + (edge1 + edge2) / 3; }
        bool isHit(Vector3 origin, Vector3 direction) const;
    };
    // The nodes lie in depth-first order, so a ray that misses one goes on at `next`.
    struct Node
    {
        Bounds bounds;
        std::size_t next = 0;
        std::size_t first = 0, count = 0; // the triangles of a leaf
    };
    void addNode(std::size_t first, std::size_t count);

    std::vector<Triangle> m_triangles;
    std::vector<Node> m_nodes;
};

} // namespace Forge::Ground
