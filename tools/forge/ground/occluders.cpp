/*
 * Answers whether a ray meets any triangle of a mesh, without testing them all. The constructor
 * copies the triangles as a corner and two edges, then addNode() recursively sorts them into
 * halves and records a box for each range. blocks() walks the resulting node array in one forward
 * loop, without a stack, and stops at the first hit.
 */
#include "forge/ground/occluders.h"

namespace Forge::Ground
{

Occluders::Occluders(const Mesh& mesh)
{
    for (const auto& [a, b, c] : mesh.triangles)
    {
        const Vector3 corner = mesh.vertices[a].position;
        m_triangles.push_back(
            {corner, mesh.vertices[b].position - corner, mesh.vertices[c].position - corner});
    }
    // Without triangles there are no nodes, and blocks() returns false at once.
    if (!m_triangles.empty())
        addNode(0, m_triangles.size());
}

void Occluders::addNode(std::size_t first, std::size_t count)
{
    constexpr std::size_t kLeafSize = 4;
    const std::span<Triangle> triangles = std::span(m_triangles).subspan(first, count);
    Bounds bounds, centres;
    for (const Triangle& triangle : triangles)
    {
        for (const Vector3 edge : {Vector3(), triangle.edge1, triangle.edge2})
            bounds.include(triangle.corner + edge);
        centres.include(triangle.centre());
    }
    // The index is kept instead of a reference, since the recursive calls grow m_nodes and may
    // move its elements.
    const std::size_t index = m_nodes.size();
    // An inner node gets a count of 0, so blocks() tests no triangles there and steps on to its
    // first child.
    m_nodes.push_back({.bounds = bounds, .first = first, .count = count <= kLeafSize ? count : 0});
    if (count > kLeafSize)
    {
        const Vector3 size = centres.most - centres.least;
        const auto axis = size.x > std::max(size.y, size.z) ? &Vector3::x
                          : size.y > size.z                 ? &Vector3::y
                                                            : &Vector3::z;
        // Splitting by count leaves neither half empty, even if all centres coincide. It reorders
        // only this range, so the ranges of nodes already finished stay valid.
        std::ranges::nth_element(triangles, triangles.begin() + std::ptrdiff_t(count / 2), {},
                                 [&](const Triangle& triangle) { return triangle.centre().*axis; });
        addNode(first, count / 2);
        addNode(first + count / 2, count - count / 2);
    }
    // Nine triangles split into a leaf of 4 and an inner node with leaves of 2 and 3, which gives
    // the nodes `next` values of 5, 2, 5, 4 and 5.
    m_nodes[index].next = m_nodes.size();
}

bool Occluders::Triangle::isHit(Vector3 origin, Vector3 direction) const
{
    const Vector3 across = VEC3_cross(direction, edge2), offset = origin - corner,
                  normal = VEC3_cross(offset, edge1);
    // The scale keeps the determinant's sign, so both sides count. For a parallel ray it is
    // infinite, and the comparisons below then fail.
    const float scale = 1 / VEC3_dot(edge1, across);
    const float u = VEC3_dot(offset, across) * scale, v = VEC3_dot(direction, normal) * scale;
    return u >= 0 && v >= 0 && u + v <= 1 && VEC3_dot(edge2, normal) * scale > 0;
}

bool Occluders::blocks(Vector3 origin, Vector3 direction) const
{
    const Vector3 inverse = {1 / direction.x, 1 / direction.y, 1 / direction.z};
    for (std::size_t index = 0; index < m_nodes.size();)
    {
        const Node& node = m_nodes[index];
        // Starting at 0 rejects boxes that lie wholly behind the origin.
        float entry = 0, exit = INFINITY;
        const auto clip = [&](float Vector3::*axis)
        {
            const float a = (node.bounds.least.*axis - origin.*axis) * inverse.*axis;
            const float b = (node.bounds.most.*axis - origin.*axis) * inverse.*axis;
            entry = std::max(entry, std::min(a, b));
            exit = std::min(exit, std::max(a, b));
        };
        clip(&Vector3::x), clip(&Vector3::y), clip(&Vector3::z);
        if (entry > exit)
        {
            index = node.next;
            continue;
        }
        for (std::size_t i = node.first; i < node.first + node.count; ++i)
            if (m_triangles[i].isHit(origin, direction))
                return true;
        ++index;
    }
    return false;
}

} // namespace Forge::Ground
