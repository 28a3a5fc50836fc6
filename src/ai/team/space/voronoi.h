// An incremental Voronoi diagram in a rectangle: each site gets the region that is nearer to it than to any
// other site. Regions are rings of half-edges that know their neighbours. partition.h builds diagrams of the
// players; regions.h queries them.
//
// Call VORONOI_build, then VORONOI_addSite for each site, then VORONOI_finish. A diagram is a plain value, so
// an unfinished one can be copied and the copy given more sites.
#pragma once

#include "match/core/refs.h"
#include "system/fixed.h"
#include "system/state_hash.h"

#include <array>
#include <span>

using VoronoiIndex = std::uint8_t;
inline constexpr VoronoiIndex kVoronoiNone = 255;

struct VoronoiPoint // in whole units
{
    int x = 0, z = 0;

    friend constexpr bool operator==(VoronoiPoint, VoronoiPoint) = default;

    void addTo(StateHash& hash) const { hash.add(x, z); }
};

struct VoronoiVertex
{
    Fixed x = 0, z = 0;
    // The three faces that meet here, counter-clockwise. None for a vertex on the border or far outside.
    std::array<VoronoiIndex, 3> faces{kVoronoiNone, kVoronoiNone, kVoronoiNone};

    VoronoiPoint whole() const { return {x >> 16, z >> 16}; }
};

// A half-edge's face lies on its left, seen with x to the right and z upwards.
struct VoronoiHalfEdge
{
    VoronoiIndex origin = 0, end = 0; // vertices
    VoronoiIndex face = 0;            // none for a free record
    VoronoiIndex next = 0;            // the next edge of the face, or the next free record
    VoronoiIndex twin = kVoronoiNone; // the same edge in the neighbour's ring; none on the border
};

struct VoronoiFace
{
    VoronoiPoint site;
    VoronoiPoint lowest, highest;     // the bounding box, once the diagram is finished
    VoronoiIndex edge = kVoronoiNone; // any edge of its ring; none if the site has no region
    PlayerRef owner;

    void addTo(StateHash& hash) const { hash.add(site, lowest, highest, edge, owner); }
};

enum class VoronoiState : std::uint8_t
{
    empty,
    growing, // at least one site has a region
    finished,
    failed // or never built
};

struct VoronoiDiagram
{
    static constexpr int kSites = 22;
    // Far-away sites in the last faces, which keep all other regions bounded.
    static constexpr int kEnclosing = 3;

    std::array<VoronoiVertex, kVoronoiNone> vertices;
    std::array<VoronoiHalfEdge, kVoronoiNone> edges;
    std::array<VoronoiFace, kSites + kEnclosing> faces;
    int vertexCount = 0, edgeCount = 0; // records ever used
    int faceCount = 0;                  // without the enclosing ones
    VoronoiIndex freeEdge = kVoronoiNone;
    VoronoiState state = VoronoiState::failed;
    Fixed halfWidth = 0, halfLength = 0;

    std::span<const VoronoiFace> sites() const { return std::span(faces).first(faceCount); }

    // Vertices and edges are derived from the sites.
    void addTo(StateHash& hash) const { hash.add(sites(), state); }
};

// Starts an empty diagram in a rectangle centred on the origin. Fails, returning false, if a side is longer
// than 6553 units.
bool VORONOI_build(int width, int length, VoronoiDiagram& diagram);
// Adds a site and returns its face. A site outside the rectangle, or within 2 units of another site, gets a
// face without a region. If the diagram is finished, failed or full, it becomes failed and kVoronoiNone is
// returned.
VoronoiIndex VORONOI_addSite(VoronoiDiagram& diagram, VoronoiPoint site, PlayerRef owner);
// Clips the regions to the rectangle. Fails, returning false, if the diagram was finished already or has no
// region.
bool VORONOI_finish(VoronoiDiagram& diagram);
// Removes from a finished diagram the vertices and half-edges that belong to no region, and renumbers the
// rest.
void VORONOI_compact(VoronoiDiagram& diagram);

// A finished diagram of one region, face 0, with these corners.
VoronoiDiagram VORONOI_makePolygon(std::span<const VoronoiPoint> corners);
