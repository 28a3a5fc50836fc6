/*
 * Answers questions about the shape of a region by walking once around its edges and adding up or
 * comparing what each contributes. Area and centroid sum signed triangles, and the point test
 * counts crossings. The searches for a corner or boundary point first find the region that
 * contains the point, then walk it. A region that does not exist gives an empty walk, so these
 * queries then return their empty or zero result without a check of their own.
 */
#include "ai/team/space/regions.h"

#include "geom2d/measure.h"

// The sign follows the direction of the edge, so over a closed walk the parts outside the polygon
// cancel out. The products are formed in 64 bits to keep them from overflowing.
static std::int64_t twiceTheArea(const RegionEdge& edge) // of its triangle with the origin
{
    return std::int64_t(edge.from.x) * edge.to.z - std::int64_t(edge.to.x) * edge.from.z;
}

// The limits are inclusive, so the box does not reject a point on the region's edge; the exact
// test decides that.
static bool isInBox(const VoronoiFace& face, VoronoiPoint point)
{
    return (point.x >= face.lowest.x) & (point.x <= face.highest.x) & (point.z >= face.lowest.z) &
           (point.z <= face.highest.z);
}

// Inside is where a ray towards +x crosses an odd number of edges.
static bool contains(const RegionWalk& walk, VoronoiPoint point)
{
    // Each edge includes its lower end in z but not its upper one, so a ray through a shared
    // corner is not counted twice, and an edge of constant z does not count. For a = (10, 0), b =
    // (10, 8) and the point (4, 3), left is -8 * -6 = 48 and right is 0, so the ray crosses.
    bool inside = false;
    for (const auto [index, a, b, neighbour] : walk)
    {
        const std::int64_t left = std::int64_t(a.z - b.z) * (point.x - b.x);
        const std::int64_t right = std::int64_t(a.x - b.x) * (point.z - b.z);
        inside ^= ((a.z <= point.z) & (b.z > point.z) & (left > right)) |
                  ((b.z <= point.z) & (a.z > point.z) & (left < right));
    }
    return inside;
}

bool AISPACE_regionContains(VoronoiIndex region, const VoronoiDiagram& diagram, Vector3 point)
{
    return contains(RegionWalk(diagram, region), AISPACE_toWhole(point));
}

VoronoiIndex AISPACE_findRegion(const VoronoiDiagram& diagram, Vector3 point)
{
    const VoronoiPoint whole = AISPACE_toWhole(point);
    // The box test is cheap and spares most regions the walk around their edges.
    for (VoronoiIndex region = 0; region < diagram.faceCount; region++)
        if (isInBox(diagram.faces[region], whole) && contains(RegionWalk(diagram, region), whole))
            return region;
    return kVoronoiNone;
}

float AISPACE_regionArea(VoronoiIndex region, const VoronoiDiagram& diagram)
{
    if (region == kVoronoiNone)
        return -1;
    // For the corners (0, 0), (4, 0) and (4, 3) the edges give 0, 12 and 0, so the area is 6.
    std::int64_t sum = 0;
    for (const RegionEdge edge : RegionWalk(diagram, region))
        sum += twiceTheArea(edge);
    return float(sum) / 2;
}

std::optional<Vector3> AISPACE_regionCentroid(VoronoiIndex region, const VoronoiDiagram& diagram)
{
    std::int64_t sum = 0, x = 0, z = 0;
    for (const RegionEdge edge : RegionWalk(diagram, region))
    {
        // The centroid of a triangle with the origin is (from + to) / 3. The third is left to the
        // final division, as is the factor of two, which cancels out.
        const std::int64_t weight = twiceTheArea(edge);
        sum += weight;
        x += weight * (edge.from.x + edge.to.x);
        z += weight * (edge.from.z + edge.to.z);
    }
    // This avoids a division by zero for a missing or flat region, and also turns away a clockwise
    // one.
    if (sum <= 0)
        return {};
    return Vector3{float(x), 0, float(z)} / float(3 * sum);
}

std::optional<BoundaryPoint> AISPACE_farthestCorner(const VoronoiDiagram& diagram, Vector3 point)
{
    std::optional<BoundaryPoint> farthest;
    float most = 0;
    for (const RegionEdge edge : RegionWalk(diagram, AISPACE_findRegion(diagram, point)))
    {
        const Vector3 corner = AISPACE_toGround(edge.from);
        // An edge of no length is passed over, so the edge returned has a direction. The same
        // corner also starts an edge with length.
        if (const float distance = MATCHMATH_planarDistance(point, corner);
            edge.from != edge.to && distance > most)
        {
            most = distance;
            farthest = {corner, edge.index};
        }
    }
    return farthest;
}

std::optional<BoundaryPoint> AISPACE_nearestBoundaryPoint(const VoronoiDiagram& diagram, Vector3 point)
{
    std::optional<BoundaryPoint> nearest;
    float least = std::numeric_limits<float>::max();
    for (const RegionEdge edge : RegionWalk(diagram, AISPACE_findRegion(diagram, point)))
    {
        const Vector3 foot =
            AI_projectOnSegmentBox(AISPACE_toGround(edge.from), AISPACE_toGround(edge.to), point);
        if (const float distance = MATCHMATH_planarDistance(point, foot);
            edge.from != edge.to && distance < least)
        {
            least = distance;
            nearest = {foot, edge.index};
        }
    }
    return nearest;
}

GroundHits AISPACE_circleCrossings(VoronoiIndex region, const VoronoiDiagram& diagram, Vector3 centre,
                                   int radius)
{
    const VoronoiPoint middle = AISPACE_toWhole(centre);
    // A corner exactly at the radius counts as inside.
    const auto isBeyond = [&](VoronoiPoint corner)
    { return MATH_ilength(corner.x - middle.x, corner.z - middle.z) > radius; };
    GroundHits crossings;
    for (const RegionEdge edge : RegionWalk(diagram, region))
    {
        // An edge with both ends outside is skipped even if its middle cuts through the circle.
        if (crossings.count == 2 || isBeyond(edge.from) == isBeyond(edge.to))
            continue;
        const Vector3 from = AISPACE_toGround(edge.from), to = AISPACE_toGround(edge.to);
        const GroundHits hits = AI_segmentCircleHit(from, to, centre, radius);
        // In whole numbers an end just outside counts as inside.
        crossings.add(hits.count ? hits.points[0] : isBeyond(edge.from) ? to : from);
    }
    return crossings;
}
