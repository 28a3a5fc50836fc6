// Triangle meshes for the generators of models; README.md shows how they are used. A triangle's corners run
// counter-clockwise as seen from its front. The operations return the mesh, so that they can be chained.
#pragma once

#include "forge/model/weights.h"
#include "system/matrix.h"

#include <array>
#include <functional>

namespace Forge
{

struct Uv
{
    float u = 0, v = 0; // v = 0 is the texture's top row
};

struct MeshVertex
{
    Vector3 position, normal;
    Uv uv, uv2;
    Vector4 colour = {1, 1, 1, 1}; // red, green, blue (up to 2 where the method doubles them) and alpha
    BoneWeights weights;
};

// Interpolates everything; returns `from` at 0 and `to` at 1.
MeshVertex mixVertices(const MeshVertex& from, const MeshVertex& to, float share);

struct Bounds
{
    Vector3 least = {INFINITY, INFINITY, INFINITY}, most = -least;

    void include(Vector3 point);
    bool isEmpty() const { return least.x > most.x; }
    Vector3 centre() const { return isEmpty() ? Vector3() : (least + most) / 2; }
};

struct Mesh
{
    using Triangle = std::array<std::uint32_t, 3>;

    std::vector<MeshVertex> vertices;
    std::vector<Triangle> triangles;

    std::uint32_t add(MeshVertex vertex); // returns its index
    // These leave out a triangle that has no area.
    void addTriangle(std::uint32_t a, std::uint32_t b, std::uint32_t c);
    void addQuad(std::uint32_t a, std::uint32_t b, std::uint32_t c, std::uint32_t d);
    Mesh& append(const Mesh& other);

    Mesh& forEachVertex(const std::function<void(MeshVertex&)>& change);
    Mesh& transform(const Matrix44& matrix); // keeps the fronts outside even if the matrix mirrors
    Mesh& move(Vector3 offset);
    Mesh& scale(float factor);
    Mesh& turn(float turns); // about the y axis, from +z towards +x
    // Mirrors in x. `partnerOf` gives the other side's bone for each.
    Mesh& mirror(const std::function<int(int bone)>& partnerOf = std::identity());
    Mesh& flip(); // exchanges front and back

    Mesh& tint(Vector4 colour); // multiplies
    Mesh& weigh(const BoneChain& chain);
    Mesh& weigh(int bone);
    // Moves texture coordinates from 0 to 1 into this part of a page.
    Mesh& fitUv(Uv topLeft, Uv bottomRight);

    // Averages the triangles' normals wherever vertices have the same position, also across texture seams.
    // Triangles that meet at more than the crease angle keep a sharp edge; 0 gives flat shading.
    Mesh& smoothNormals(float creaseDegrees = 180);
    // Gives vertices that lie within this distance of each other one position and the same weights, so that
    // separate pieces stay closed in every pose. They keep their own texture coordinates and colours.
    Mesh& weld(float distance);
    // Removes the triangles for whose centre `unwanted` is true, and the vertices that none uses any more.
    Mesh& cut(const std::function<bool(Vector3 centre)>& unwanted);

    Bounds bounds() const;
};

} // namespace Forge
