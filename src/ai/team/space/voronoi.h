// A rectangle divided among sites: each gets the region that is nearer to it than to any other. The regions
// are rings of half-edges that know their neighbours. partition.h puts the players in; regions.h reads.
//
// VORONOI_build, then VORONOI_addSite for each site, then VORONOI_finish. A diagram is a plain value: a copy
// of an unfinished one takes more sites.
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

// Its face lies on its left, seen with x to the right and z upwards.
struct VoronoiHalfEdge
{
    VoronoiIndex origin = 0, end = 0; // vertices
    VoronoiIndex face = 0;            // none for a free record
    VoronoiIndex next = 0;            // round the face; of a free record, the next free one
    VoronoiIndex twin = kVoronoiNone; // the same edge in the neighbour's ring; none on the border
};

struct VoronoiFace
{
    VoronoiPoint site;
    VoronoiPoint lowest, highest;     // of its corners, once it is finished
    VoronoiIndex edge = kVoronoiNone; // one of its ring; none: the site has no region
    PlayerRef owner;

    void addTo(StateHash& hash) const { hash.add(site, lowest, highest, edge, owner); }
};

enum class VoronoiState : std::uint8_t
{
    empty,
    growing, // a site has a region
    finished,
    failed // or never built
};

struct VoronoiDiagram
{
    static constexpr int kSites = 22;
    static constexpr int kEnclosing = 3; // sites far outside, in the last faces: they close all other regions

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

// An empty rectangle round the origin. False, and failed, when a side is longer than 6553.
bool VORONOI_build(int width, int length, VoronoiDiagram& diagram);
// The site's face. A site outside the rectangle, or within 2 units of its nearest one, has a face without a
// region. None when the diagram is finished, failed or full: it is failed then.
VoronoiIndex VORONOI_addSite(VoronoiDiagram& diagram, VoronoiPoint site, PlayerRef owner);
// Cuts the regions off at the rectangle. False when it was finished before, or has no region: then it fails.
bool VORONOI_finish(VoronoiDiagram& diagram);
// Drops the vertices and half-edges of a finished diagram that lie on no region's ring. Others get their
// numbers.
void VORONOI_compact(VoronoiDiagram& diagram);

// A finished diagram of one region, face 0, with these corners.
VoronoiDiagram VORONOI_makePolygon(std::span<const VoronoiPoint> corners);
