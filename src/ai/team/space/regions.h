// Geometric queries on one region of a Voronoi diagram. An unfinished diagram has no regions. Corners have
// whole-number coordinates, and points are truncated to whole units before they are compared.
#pragma once

#include "ai/team/space/voronoi.h"
#include "geom2d/geometry.h"

struct RegionEdge
{
    VoronoiIndex index;
    VoronoiPoint from, to;  // equal where four regions meet in one point
    VoronoiIndex neighbour; // the region on its other side; none on the border
};

inline VoronoiPoint AISPACE_toWhole(Vector3 point)
{
    return {int(point.x), int(point.z)};
}
inline Vector3 AISPACE_toGround(VoronoiPoint point)
{
    return {float(point.x), 0, float(point.z)};
}

// Iterates over a region's edges: `for (const RegionEdge edge : RegionWalk(diagram, region))`. The range is
// empty if the region does not exist.
class RegionWalk
{
public:
    RegionWalk(const VoronoiDiagram& diagram, VoronoiIndex region) : m_diagram(&diagram)
    {
        if (diagram.state == VoronoiState::finished && region < diagram.faceCount)
            m_first = m_edge = diagram.faces[region].edge;
    }

    RegionWalk begin() const { return *this; }
    std::default_sentinel_t end() const { return {}; }
    bool operator==(std::default_sentinel_t) const { return m_edge == kVoronoiNone; }
    void operator++()
    {
        const VoronoiIndex next = m_diagram->edges[m_edge].next;
        m_edge = next == m_first ? kVoronoiNone : next;
    }
    RegionEdge operator*() const
    {
        const VoronoiHalfEdge& edge = m_diagram->edges[m_edge];
        return {m_edge, m_diagram->vertices[edge.origin].whole(), m_diagram->vertices[edge.end].whole(),
                edge.twin == kVoronoiNone ? kVoronoiNone : m_diagram->edges[edge.twin].face};
    }

private:
    const VoronoiDiagram* m_diagram;
    VoronoiIndex m_first = kVoronoiNone, m_edge = kVoronoiNone;
};

// A point on an edge belongs to the region on the side of greater x or z.
bool AISPACE_regionContains(VoronoiIndex region, const VoronoiDiagram& diagram, Vector3 point);
VoronoiIndex AISPACE_findRegion(const VoronoiDiagram& diagram, Vector3 point);
// Returns the signed area, which is negative for a clockwise polygon. It is -1 for kVoronoiNone and 0 for a
// region that does not exist.
float AISPACE_regionArea(VoronoiIndex region, const VoronoiDiagram& diagram);
std::optional<Vector3> AISPACE_regionCentroid(VoronoiIndex region, const VoronoiDiagram& diagram);

struct BoundaryPoint
{
    Vector3 point;
    VoronoiIndex edge = kVoronoiNone; // the edge that the point lies on, or that starts at it
};
// Both search the region that contains the point.
std::optional<BoundaryPoint> AISPACE_farthestCorner(const VoronoiDiagram& diagram, Vector3 point);
std::optional<BoundaryPoint> AISPACE_nearestBoundaryPoint(const VoronoiDiagram& diagram, Vector3 point);
// Returns where the circle crosses the first two edges that have exactly one end inside it.
GroundHits AISPACE_circleCrossings(VoronoiIndex region, const VoronoiDiagram& diagram, Vector3 centre,
                                   int radius);
