// A new site takes the vertices that are nearer to it than to their own sites, and its region is cut out of
// the faces round them. That question is answered in whole numbers, without rounding: players who stand in a
// row or in a square, as formations do, get rings as sound as any others.

#include "ai/team/space/voronoi.h"

#include <algorithm>
#include <numeric>

namespace
{

constexpr int kLongestSide = 6553; // vertices lie up to five sides away, and are 16.16
constexpr int kTooNear = 2;

using Index = VoronoiIndex;
constexpr Index kNone = kVoronoiNone;

Index fail(VoronoiDiagram& diagram)
{
    diagram.faceCount = 0;
    diagram.state = VoronoiState::failed;
    return kNone;
}

bool hasRoom(const VoronoiDiagram& diagram, int vertices, int edges)
{
    return diagram.vertexCount + vertices <= int(diagram.vertices.size()) &&
           diagram.edgeCount + edges <= int(diagram.edges.size());
}

Index addVertex(VoronoiDiagram& diagram, const VoronoiVertex& vertex)
{
    diagram.vertices[diagram.vertexCount] = vertex;
    return Index(diagram.vertexCount++);
}

Index takeEdge(VoronoiDiagram& diagram)
{
    const Index edge = diagram.freeEdge;
    if (edge == kNone)
        return Index(diagram.edgeCount++);
    diagram.freeEdge = diagram.edges[edge].next;
    return edge;
}

// Frees the half-edge, and returns the one that followed it.
Index returnEdge(VoronoiDiagram& diagram, Index edge)
{
    diagram.edges[edge].face = kNone;
    return std::exchange(diagram.edges[edge].next, std::exchange(diagram.freeEdge, edge));
}

// The way from one site to another.
struct Way
{
    std::int64_t x, z;

    Way(VoronoiPoint from, VoronoiPoint to) : x(to.x - from.x), z(to.z - from.z) {}
    std::int64_t square() const { return x * x + z * z; }
    std::int64_t cross(const Way& other) const { return x * other.z - z * other.x; }
};

// Equally far from the sites of three faces.
VoronoiVertex vertexBetween(const VoronoiDiagram& diagram, Index first, Index second, Index third)
{
    const VoronoiPoint from = diagram.faces[first].site;
    const Way b(from, diagram.faces[second].site), c(from, diagram.faces[third].site);
    const std::int64_t divisor = 2 * b.cross(c);
    const std::int64_t x = from.x * divisor + c.z * b.square() - b.z * c.square();
    const std::int64_t z = from.z * divisor + b.x * c.square() - c.x * b.square();
    return {Fixed(x * 65536 / divisor), Fixed(z * 65536 / divisor), {first, second, third}};
}

// The site is nearer to the vertex than the three that meet there.
bool takes(const VoronoiDiagram& diagram, VoronoiPoint site, Index vertex)
{
    const auto& faces = diagram.vertices[vertex].faces;
    if (faces[0] == kNone)
        return false;
    const Way a(site, diagram.faces[faces[0]].site), b(site, diagram.faces[faces[1]].site),
        c(site, diagram.faces[faces[2]].site);
    return a.square() * b.cross(c) + b.square() * c.cross(a) + c.square() * a.cross(b) > 0;
}

// Searches only the sites that have a region. Returns the first enclosing site if the diagram is still empty.
Index nearestFace(const VoronoiDiagram& diagram, VoronoiPoint site)
{
    std::int64_t least = std::numeric_limits<std::int64_t>::max();
    for (int face = 0; face < diagram.faceCount; face++)
        if (diagram.faces[face].edge != kNone)
            least = std::min(least, Way(site, diagram.faces[face].site).square() << 8 | face);
    return diagram.state == VoronoiState::empty ? Index(diagram.faces.size() - 1) : Index(least & 255);
}

// The half-edge of a face that runs into the site's region; the nearest face always has one.
Index findWayIn(const VoronoiDiagram& diagram, Index face, VoronoiPoint site)
{
    Index edge = diagram.faces[face].edge;
    for (bool inside = takes(diagram, site, diagram.edges[edge].origin);; edge = diagram.edges[edge].next)
    {
        const bool wasInside = std::exchange(inside, takes(diagram, site, diagram.edges[edge].end));
        if (inside && !wasInside)
            return edge;
    }
}

// Follows the ring from a half-edge that runs into the site's region to the one that comes out. Those between
// them are gone afterwards.
Index dropTakenEdges(VoronoiDiagram& diagram, Index in, VoronoiPoint site)
{
    Index edge = diagram.edges[in].next;
    while (takes(diagram, site, diagram.edges[edge].end))
        edge = returnEdge(diagram, edge);
    return edge;
}

// Goes round the new region from face to face. Each gives up a corner for an edge with the new face.
bool carveRegion(VoronoiDiagram& diagram, Index fresh, Index nearest)
{
    auto& edges = diagram.edges;
    const VoronoiPoint site = diagram.faces[fresh].site;
    const auto addCrossing = [&](Index in)
    { return addVertex(diagram, vertexBetween(diagram, edges[in].face, edges[edges[in].twin].face, fresh)); };

    if (!hasRoom(diagram, 1, 0))
        return false;
    const Index firstIn = findWayIn(diagram, nearest, site), firstCorner = addCrossing(firstIn);
    Index in = firstIn, corner = firstCorner;
    Index firstOwn = kNone, lastOwn = kNone; // of the new ring, which grows backwards
    do
    {
        if (!hasRoom(diagram, 1, 2))
            return false;
        const Index face = edges[in].face, out = dropTakenEdges(diagram, in, site), nextIn = edges[out].twin;
        const Index nextCorner = nextIn == firstIn ? firstCorner : addCrossing(nextIn);
        const Index theirs = takeEdge(diagram), own = takeEdge(diagram);
        edges[theirs] = {.origin = corner, .end = nextCorner, .face = face, .next = out, .twin = own};
        edges[own] = {.origin = nextCorner, .end = corner, .face = fresh, .next = lastOwn, .twin = theirs};
        edges[in].end = corner;
        edges[in].next = diagram.faces[face].edge = theirs;
        edges[out].origin = nextCorner;
        firstOwn = firstOwn == kNone ? own : firstOwn;
        lastOwn = own;
        in = nextIn;
        corner = nextCorner;
    } while (in != firstIn);
    edges[firstOwn].next = diagram.faces[fresh].edge = lastOwn;
    return true;
}

void measureBox(const VoronoiDiagram& diagram, VoronoiFace& face)
{
    Index edge = face.edge;
    VoronoiPoint lowest = diagram.vertices[diagram.edges[edge].origin].whole(), highest = lowest;
    while ((edge = diagram.edges[edge].next) != face.edge)
    {
        const VoronoiPoint corner = diagram.vertices[diagram.edges[edge].origin].whole();
        lowest = {std::min(lowest.x, corner.x), std::min(lowest.z, corner.z)};
        highest = {std::max(highest.x, corner.x), std::max(highest.z, corner.z)};
    }
    face.lowest = lowest;
    face.highest = highest;
}

// One side of the rectangle that limits the diagram.
struct Border
{
    Fixed VoronoiVertex::*across, VoronoiVertex::*along;
    Fixed at; // below 0 for the two lower sides

    bool keeps(const VoronoiVertex& vertex) const
    {
        return at < 0 ? vertex.*across >= at : vertex.*across <= at;
    }

    // Always from the inside, so that the two halves of an edge end at the same point.
    VoronoiVertex crossing(const VoronoiVertex& inside, const VoronoiVertex& outside) const
    {
        const auto way = [&](auto axis) { return std::int64_t(outside.*axis) - inside.*axis; };
        VoronoiVertex vertex;
        vertex.*across = at;
        vertex.*along = Fixed(inside.*along + way(along) * (std::int64_t(at) - inside.*across) / way(across));
        return vertex;
    }
};

// A region is convex and holds its site: it leaves the rectangle over a side once, if at all.
bool clipRegion(VoronoiDiagram& diagram, Index face, const Border& border)
{
    auto& edges = diagram.edges;
    const auto& vertices = diagram.vertices;
    Index leaving = kNone, entering = kNone, edge = diagram.faces[face].edge;
    do
    {
        const bool from = border.keeps(vertices[edges[edge].origin]),
                   to = border.keeps(vertices[edges[edge].end]);
        leaving = from && !to ? edge : leaving;
        entering = !from && to ? edge : entering;
    } while ((edge = edges[edge].next) != diagram.faces[face].edge);
    if (leaving == kNone)
        return true;
    if (!hasRoom(diagram, 2, 1))
        return false;

    VoronoiHalfEdge &out = edges[leaving], &in = edges[entering];
    out.end = addVertex(diagram, border.crossing(vertices[out.origin], vertices[out.end]));
    in.origin = addVertex(diagram, border.crossing(vertices[in.end], vertices[in.origin]));
    out.next = diagram.faces[face].edge = takeEdge(diagram);
    edges[out.next] = {.origin = out.end, .end = in.origin, .face = face, .next = entering};
    return true;
}

bool finishRegion(VoronoiDiagram& diagram, Index index)
{
    constexpr auto x = &VoronoiVertex::x, z = &VoronoiVertex::z;
    const Fixed width = diagram.halfWidth, length = diagram.halfLength;
    VoronoiFace& face = diagram.faces[index];
    measureBox(diagram, face);
    // Most regions come near one side or none.
    const std::pair<bool, Border> borders[] = {{face.lowest.x <= -width >> 16, {x, z, -width}},
                                               {face.highest.x >= width >> 16, {x, z, width}},
                                               {face.lowest.z <= -length >> 16, {z, x, -length}},
                                               {face.highest.z >= length >> 16, {z, x, length}}};
    const int uncut = diagram.vertexCount;
    for (const auto& [reached, border] : borders)
        if (reached && !clipRegion(diagram, index, border))
            return false;
    if (diagram.vertexCount != uncut)
        measureBox(diagram, face);
    return true;
}

template<class Value>
using ByIndex = std::array<Value, kNone + 1>;

// The last record fills each gap. Answers where each has gone: none for those that were not used.
ByIndex<Index> closeGaps(auto& records, int& count, const ByIndex<bool>& used)
{
    ByIndex<Index> cameFrom, wentTo;
    std::iota(cameFrom.begin(), cameFrom.end(), Index(0));
    for (int gap = count - 1; gap >= 0; gap--)
        if (!used[gap])
        {
            records[gap] = records[--count];
            cameFrom[gap] = cameFrom[count];
        }
    wentTo.fill(kNone);
    for (int place = 0; place < count; place++)
        wentTo[cameFrom[place]] = Index(place);
    return wentTo;
}

} // namespace

bool VORONOI_build(int width, int length, VoronoiDiagram& diagram)
{
    const int side = std::max(width, length);
    fail(diagram);
    if (std::min(width, length) <= 0 || side > kLongestSide)
        return false;
    diagram.halfWidth = width * 32768;
    diagram.halfLength = length * 32768;

    // These enclosing sites lie so far out that every point of the rectangle is nearer to any real site than
    // to them.
    constexpr Index a = VoronoiDiagram::kSites + 2, b = a - 1, c = a - 2;
    const auto times = [side](Fixed factor) { return side * factor >> 16; };
    diagram.faces[a] = {.site = {0, times(139022)}, .edge = 1};
    diagram.faces[b] = {.site = {times(-120389), times(-69511)}, .edge = 0};
    diagram.faces[c] = {.site = {times(120389), times(-69511)}, .edge = 2};

    // Three rays from the middle part them. Their far ends are never reached, and need no place.
    diagram.vertices[0] = vertexBetween(diagram, a, b, c);
    diagram.vertices[1] = diagram.vertices[2] = diagram.vertices[3] = {};
    diagram.vertexCount = 4;
    constexpr VoronoiHalfEdge rays[] = {{0, 1, b, 3, 1}, {1, 0, a, 4, 0}, {0, 2, c, 5, 3},
                                        {2, 0, b, 0, 2}, {0, 3, a, 1, 5}, {3, 0, c, 2, 4}};
    std::ranges::copy(rays, diagram.edges.begin());
    diagram.edgeCount = std::size(rays);
    diagram.freeEdge = kNone;
    diagram.state = VoronoiState::empty;
    return true;
}

VoronoiIndex VORONOI_addSite(VoronoiDiagram& diagram, VoronoiPoint site, PlayerRef owner)
{
    if (diagram.state > VoronoiState::growing || diagram.faceCount == VoronoiDiagram::kSites)
        return fail(diagram);
    const Index face = Index(diagram.faceCount++);
    diagram.faces[face] = {.site = site, .owner = owner};
    const int halfWidth = diagram.halfWidth >> 16, halfLength = diagram.halfLength >> 16;
    if (site.x < -halfWidth || site.x > halfWidth || site.z < -halfLength || site.z > halfLength)
        return face;
    const Index nearest = nearestFace(diagram, site);
    if (const Way way(site, diagram.faces[nearest].site);
        std::max(std::abs(way.x), std::abs(way.z)) <= kTooNear)
        return face;
    if (!carveRegion(diagram, face, nearest))
        return fail(diagram);
    diagram.state = VoronoiState::growing;
    return face;
}

bool VORONOI_finish(VoronoiDiagram& diagram)
{
    if (diagram.state == VoronoiState::finished)
        return false;
    bool sound = diagram.state == VoronoiState::growing;
    for (Index face = 0; sound && face < diagram.faceCount; face++)
        sound = diagram.faces[face].edge == kNone || finishRegion(diagram, face);
    if (sound)
        diagram.state = VoronoiState::finished;
    else
        fail(diagram);
    return sound;
}

void VORONOI_compact(VoronoiDiagram& diagram)
{
    if (diagram.state != VoronoiState::finished)
        return;
    ByIndex<bool> usedEdges{}, usedVertices{};
    for (const VoronoiFace& face : diagram.sites())
        for (Index edge = face.edge; edge != kNone && !usedEdges[edge]; edge = diagram.edges[edge].next)
            usedEdges[edge] = usedVertices[diagram.edges[edge].origin] = true;
    const ByIndex<Index> edges = closeGaps(diagram.edges, diagram.edgeCount, usedEdges);
    const ByIndex<Index> vertices = closeGaps(diagram.vertices, diagram.vertexCount, usedVertices);
    for (VoronoiHalfEdge& edge : std::span(diagram.edges).first(diagram.edgeCount))
        edge = {vertices[edge.origin], vertices[edge.end], edge.face, edges[edge.next], edges[edge.twin]};
    for (VoronoiFace& face : diagram.faces)
        face.edge = edges[face.edge];
    diagram.freeEdge = kNone;
}

VoronoiDiagram VORONOI_makePolygon(std::span<const VoronoiPoint> corners)
{
    const auto fixed = [](int whole) { return std::clamp(whole, -32767, 32767) * 65536; };
    VoronoiDiagram diagram;
    for (const VoronoiPoint corner : corners)
    {
        const Index index = addVertex(diagram, {fixed(corner.x), fixed(corner.z)});
        const Index next = Index((index + 1u) % corners.size());
        diagram.edges[takeEdge(diagram)] = {.origin = index, .end = next, .face = 0, .next = next};
    }
    diagram.faces[0].edge = 0;
    diagram.faceCount = 1;
    measureBox(diagram, diagram.faces[0]);
    diagram.state = VoronoiState::finished;
    return diagram;
}
