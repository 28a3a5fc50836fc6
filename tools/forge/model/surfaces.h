// The surfaces that generators put models together from. Each comes with normals, and with texture
// coordinates from 0 to 1 unless it says otherwise.
#pragma once

#include "forge/model/mesh.h"

#include <span>

namespace Forge
{

// A sheet of columns x rows quads. `vertexAt` gets a vertex with u and v set, and fills in at least its
// position. The front is the side from which u runs to the right and v downwards, as in a picture.
Mesh grid(int columns, int rows, const std::function<void(MeshVertex&)>& vertexAt);
// A flat quad, with the corners as they are seen from its front.
Mesh quad(Vector3 topLeft, Vector3 topRight, Vector3 bottomRight, Vector3 bottomLeft, int columns = 1,
          int rows = 1);
Mesh box(Vector3 least, Vector3 most);
// Around the origin; v runs from the top to the bottom, and u = 0.5 faces +z.
Mesh sphere(float radius, int sides, int rows);

// A cross-section of a loft.
struct LoftRing
{
    Vector3 centre;
    float width, depth;   // diameters across the front and from front to back; 0 closes the loft
    float squareness = 2; // 2 is an ellipse, 4 a rectangle with round corners
    BoneWeights weights;
};

struct LoftOptions
{
    int sides = 16;
    int steps = 1;              // rows from one ring to the next; more follow a spline through the rings
    Vector3 front = {0, 0, 1};  // roughly; it must not run along the loft
    bool parallelRings = false; // all at right angles to the line from first to last, not to the spline
};

// A tube through the rings. v runs along it by length from the first ring, and u = 0.5 is the front.
Mesh loft(std::span<const LoftRing> rings, const LoftOptions& options = {});
inline Mesh loft(std::initializer_list<LoftRing> rings, const LoftOptions& options = {})
{
    return loft(std::span(rings), options);
}

// A point of a swept section: how far it lies to the right of the path, and above it.
struct SectionPoint
{
    float right, up;
};

struct SweepOptions
{
    bool closedPath = false;
    Vector3 up = {0, 1, 0};   // roughly; it must not run along the path
    float creaseDegrees = 30; // sharper edges of the section or the path stay sharp
};

// Carries the section along the path, with mitred corners. Looking along the path, the front is to the left
// of the section's own direction: a section drawn clockwise is a solid. u is the distance along the path and
// v that along the section, both in the points' units; uv2 holds them from 0 to 1.
Mesh sweep(std::span<const SectionPoint> section, std::span<const Vector3> path,
           const SweepOptions& options = {});
// A closed, clockwise section for posts and rails.
std::vector<SectionPoint> circleSection(float radius, int sides);

} // namespace Forge
