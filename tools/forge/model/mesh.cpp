/*
 * Builds and reshapes triangle meshes in memory. Most operations change the mesh in place and
 * return it, so that calls can be chained, and each works on the result of the one before.
 * Triangles refer to vertices by index, so operations either keep the vertices in place, add new
 * ones at the end or, when cutting, renumber them. Smoothing and welding both first group vertices
 * that lie close together, because neighbouring faces may have separate vertices at the same
 * place.
 */
#include "forge/model/mesh.h"

#include <numbers>

namespace Forge
{

namespace
{

// Positions that are closer than this share of a mesh's size count as the same.
constexpr float kSamePlace = 1e-5f;

// The fourth component of 0 keeps a translation in the matrix from being added to the direction.
Vector3 turned(Vector3 direction, const Matrix44& matrix)
{
    const Vector4 result = VEC4_transform({direction.x, direction.y, direction.z, 0}, matrix);
    return {result.x, result.y, result.z};
}

// Returns for each vertex the index of the first vertex that lies within the distance of it.
std::vector<std::uint32_t> findClusters(const std::vector<MeshVertex>& vertices, float distance)
{
    using Cell = std::array<std::int64_t, 3>;
    // Keeps the division below from dividing by zero, for instance when all vertices lie at one
    // point.
    distance = std::max(distance, 1e-6f);
    std::map<Cell, std::vector<std::uint32_t>> firstsByCell;
    std::vector<std::uint32_t> clusters;
    for (const MeshVertex& vertex : vertices)
    {
        const Vector3 scaled = vertex.position / distance;
        // Sorts the vertices into a grid of cells as wide as the distance, so that only those
        // nearby have to be compared.
        const Cell cell{std::llround(scaled.x), std::llround(scaled.y), std::llround(scaled.z)};
        const auto index = std::uint32_t(clusters.size());
        std::uint32_t first = index;
        // Counts through the vertex's own cell and the 26 around it, since a near vertex may have
        // been rounded into the next one. Step 13 gives the offsets 0, 0, 0 and step 14 gives 1,
        // 0, 0.
        for (int around = 0; around < 27; ++around)
            if (const auto found = firstsByCell.find(
                    {cell[0] + around % 3 - 1, cell[1] + around / 3 % 3 - 1, cell[2] + around / 9 - 1});
                found != firstsByCell.end())
                for (const std::uint32_t other : found->second)
                    if (VEC3_distance(vertices[other].position, vertex.position) <= distance)
                        first = std::min(first, other);
        // Only the first vertex of a cluster is entered, so clusters don't grow in chains. With a
        // distance of 1 and vertices at 0, 0.8 and 1.6, the second joins the first, but the third
        // starts its own.
        if (first == index)
            firstsByCell[cell].push_back(index);
        clusters.push_back(first);
    }
    return clusters;
}

float angleBetween(Vector3 a, Vector3 b)
{
    // Works for vectors of any length and stays accurate for small angles, where an arc cosine
    // would not. The result lies between 0 and pi.
    return std::atan2(VEC3_length(VEC3_cross(a, b)), VEC3_dot(a, b));
}

} // namespace

// A share of 0 gives `from` and 1 gives `to`. The mixed normal is shorter than its sources when
// they differ, so it is normalised again.
MeshVertex mixVertices(const MeshVertex& from, const MeshVertex& to, float share)
{
    const auto mix = [&](auto a, auto b) { return a + (b - a) * share; };
    return {mix(from.position, to.position),
            VEC3_normalize(mix(from.normal, to.normal)),
            {mix(from.uv.u, to.uv.u), mix(from.uv.v, to.uv.v)},
            {mix(from.uv2.u, to.uv2.u), mix(from.uv2.v, to.uv2.v)},
            std::bit_cast<Vector4>(mix(std::bit_cast<Float4>(from.colour), std::bit_cast<Float4>(to.colour))),
            mixWeights(from.weights, to.weights, share)};
}

void Bounds::include(Vector3 point)
{
    least = {std::min(least.x, point.x), std::min(least.y, point.y), std::min(least.z, point.z)};
    most = {std::max(most.x, point.x), std::max(most.y, point.y), std::max(most.z, point.z)};
}

std::uint32_t Mesh::add(MeshVertex vertex)
{
    vertices.push_back(std::move(vertex));
    return std::uint32_t(vertices.size() - 1);
}

void Mesh::addTriangle(std::uint32_t a, std::uint32_t b, std::uint32_t c)
{
    const Vector3 ab = vertices.at(b).position - vertices.at(a).position;
    const Vector3 ac = vertices.at(c).position - vertices[a].position;
    // The cross product's length is twice the area, and comparing it with a squared side makes the
    // test independent of scale. Sides of (1, 0, 0) and (1, 0.000001, 0) give 0.000001 against a
    // limit of about 0.00001, so that sliver is dropped. A triangle that uses a vertex twice has
    // no area and is dropped too.
    if (VEC3_length(VEC3_cross(ab, ac)) > kSamePlace * std::max(VEC3_dot(ab, ab), VEC3_dot(ac, ac)))
        triangles.push_back({a, b, c});
}

// The corners have to go round the quad in order, as it is divided along the line from a to c. If
// two neighbouring corners coincide, one triangle remains.
void Mesh::addQuad(std::uint32_t a, std::uint32_t b, std::uint32_t c, std::uint32_t d)
{
    addTriangle(a, b, c);
    addTriangle(a, c, d);
}

Mesh& Mesh::append(const Mesh& other)
{
    // A vector can't insert a range of its own elements, so a mesh appended to itself is copied
    // first.
    if (&other == this)
        return append(Mesh(other));
    // Taken before the insertion, this is where the other mesh's vertices will start and what its
    // indices are shifted by.
    const auto first = std::uint32_t(vertices.size());
    vertices.insert(vertices.end(), other.vertices.begin(), other.vertices.end());
    for (const auto& [a, b, c] : other.triangles)
        triangles.push_back({first + a, first + b, first + c});
    return *this;
}

Mesh& Mesh::forEachVertex(const std::function<void(MeshVertex&)>& change)
{
    std::ranges::for_each(vertices, change);
    return *this;
}

Mesh& Mesh::transform(const Matrix44& matrix)
{
    // The transposed inverse keeps normals perpendicular to their surface under uneven scaling:
    // where x is stretched by 2, the x of a normal is halved before it is normalised.
    Matrix44 forNormals = matrix;
    forNormals.Invert();
    forNormals.Transpose();
    for (MeshVertex& vertex : vertices)
    {
        vertex.position = MAT4_transformpoint(vertex.position, matrix);
        vertex.normal = VEC3_normalize(turned(vertex.normal, forNormals));
    }
    // A negative determinant means that the matrix mirrors, which reverses the winding. Swapping
    // two corners makes the triangles face the same side of the surface as before.
    if (matrix.Determinant() < 0)
        for (Triangle& triangle : triangles)
            std::swap(triangle[1], triangle[2]);
    return *this;
}

Mesh& Mesh::move(Vector3 offset)
{
    return forEachVertex([&](MeshVertex& vertex) { vertex.position += offset; });
}

// Leaves the normals alone, because an even scaling by a positive factor doesn't turn them.
Mesh& Mesh::scale(float factor)
{
    return forEachVertex([&](MeshVertex& vertex) { vertex.position *= factor; });
}

Mesh& Mesh::turn(float turns)
{
    Matrix44 rotation;
    MAT4_rotatey(rotation, turns);
    return transform(rotation);
}

Mesh& Mesh::mirror(const std::function<int(int bone)>& partnerOf)
{
    // The old weights are taken out first, so that a bone's new weight can't mix with its
    // partner's old one. Adding covers the case that two bones have the same partner.
    for (MeshVertex& vertex : vertices)
        for (const auto& [bone, weight] : std::exchange(vertex.weights, {}))
            vertex.weights[partnerOf(bone)] += weight;
    Matrix44 mirroring;
    // Negating x makes the determinant negative, so transform corrects the winding as well.
    mirroring[0][0] = -1;
    return transform(mirroring);
}

Mesh& Mesh::flip()
{
    for (Triangle& triangle : triangles)
        std::swap(triangle[1], triangle[2]);
    return forEachVertex([](MeshVertex& vertex) { vertex.normal = -vertex.normal; });
}

Mesh& Mesh::tint(Vector4 colour)
{
    for (MeshVertex& vertex : vertices)
        vertex.colour =
            std::bit_cast<Vector4>(std::bit_cast<Float4>(vertex.colour) * std::bit_cast<Float4>(colour));
    return *this;
}

Mesh& Mesh::weigh(const BoneChain& chain)
{
    return forEachVertex([&](MeshVertex& vertex) { vertex.weights = chain.weightsAt(vertex.position); });
}

Mesh& Mesh::weigh(int bone)
{
    return forEachVertex([&](MeshVertex& vertex) { vertex.weights = onBone(bone); });
}

Mesh& Mesh::fitUv(Uv topLeft, Uv bottomRight)
{
    // Treats the present coordinates as shares of the rectangle: a u of 0.5 between 0.5 and 1
    // becomes 0.75. A second call therefore fits the result of the first into a new rectangle.
    for (MeshVertex& vertex : vertices)
        vertex.uv = {std::lerp(topLeft.u, bottomRight.u, vertex.uv.u),
                     std::lerp(topLeft.v, bottomRight.v, vertex.uv.v)};
    return *this;
}

// Gives each corner the weighted mean of the face normals around its place that are within the
// crease angle of its own face. At the corner of a cube, a crease of 30 degrees leaves three
// different normals and so three vertices.
Mesh& Mesh::smoothNormals(float creaseDegrees)
{
    struct Corner
    {
        Vector3 faceNormal;
        float angle; // its weight, so that the way a surface is divided into triangles doesn't matter
    };
    const Bounds box = bounds();
    const std::vector<std::uint32_t> clusters =
        findClusters(vertices, kSamePlace * VEC3_distance(box.least, box.most));
    const auto cornerOf = [&](const Triangle& triangle, std::size_t index)
    {
        const Vector3 at = vertices[triangle[index]].position;
        const Vector3 next = vertices[triangle[(index + 1) % 3]].position - at;
        const Vector3 previous = vertices[triangle[(index + 2) % 3]].position - at;
        return Corner{VEC3_normalize(VEC3_cross(next, previous)), angleBetween(next, previous)};
    };
    // All corners are collected before a normal changes. They are grouped by cluster and not by
    // vertex, so shading also runs smoothly across seams where the vertices are separate.
    std::vector<std::vector<Corner>> cornersByCluster(vertices.size());
    for (const Triangle& triangle : triangles)
        for (std::size_t i = 0; i < 3; ++i)
            cornersByCluster[clusters[triangle[i]]].push_back(cornerOf(triangle, i));

    // A vertex on a crease is split into one for each normal.
    constexpr float kAngleTolerance = 1e-3f;
    // The tolerance lets faces that meet at exactly the crease angle count as smooth despite
    // rounding.
    const float crease = creaseDegrees * std::numbers::pi_v<float> / 180 + kAngleTolerance;
    std::vector<std::vector<std::uint32_t>> copies(vertices.size());
    for (Triangle& triangle : triangles)
        for (std::size_t i = 0; i < 3; ++i)
        {
            const Vector3 own = cornerOf(triangle, i).faceNormal;
            // Each corner is replaced once, so this is still an index from before the split and
            // fits `clusters` and `copies`, which don't grow with the vertices.
            const std::uint32_t original = triangle[i];
            Vector3 normal;
            for (const Corner& corner : cornersByCluster[clusters[original]])
                if (angleBetween(corner.faceNormal, own) <= crease)
                    normal += corner.faceNormal * corner.angle;
            normal = VEC3_normalize(normal);
            auto same = std::ranges::find_if(copies[original], [&](std::uint32_t copy)
                                             { return vertices[copy].normal == normal; });
            // The first normal reuses the original vertex, and each further one adds a copy at the
            // end of the mesh.
            if (same == copies[original].end())
                same = copies[original].insert(same,
                                               copies[original].empty() ? original : add(vertices[original]));
            triangle[i] = *same;
            vertices[*same].normal = normal;
        }
    return *this;
}

Mesh& Mesh::weld(float distance)
{
    const std::vector<std::uint32_t> clusters = findClusters(vertices, distance);
    std::vector<MeshVertex> means(vertices.size());
    std::vector<float> counts(vertices.size());
    // Keeps a running mean: the shares are 1, 1/2, 1/3 and so on. Positions 0, 3 and 6 give 0,
    // then 1.5, then 3. The first share of 1 replaces the empty vertex entirely.
    for (std::size_t i = 0; i < vertices.size(); ++i)
        means[clusters[i]] = mixVertices(means[clusters[i]], vertices[i], 1 / ++counts[clusters[i]]);
    for (std::size_t i = 0; i < vertices.size(); ++i)
    {
        // Only position and weights are shared. Normals, colours and texture coordinates stay
        // apart, so seams survive, and no vertex is removed.
        vertices[i].position = means[clusters[i]].position;
        vertices[i].weights = means[clusters[i]].weights;
    }
    // Adding the triangles again drops those that the moved vertices have collapsed.
    for (const auto& [a, b, c] : std::exchange(triangles, {}))
        addTriangle(a, b, c);
    return *this;
}

Mesh& Mesh::cut(const std::function<bool(Vector3 centre)>& unwanted)
{
    const Mesh whole = std::exchange(*this, {});
    // Maps an old index to its new one. Vertices are copied when a kept triangle first needs them,
    // so those that no kept triangle uses disappear and shared ones stay shared.
    std::vector<std::optional<std::uint32_t>> kept(whole.vertices.size());
    for (Triangle triangle : whole.triangles)
    {
        const auto corner = [&](std::size_t index) { return whole.vertices[triangle[index]].position; };
        if (unwanted((corner(0) + corner(1) + corner(2)) / 3))
            continue;
        for (std::uint32_t& index : triangle)
            index = kept[index] ? *kept[index] : kept[index].emplace(add(whole.vertices[index]));
        triangles.push_back(triangle);
    }
    return *this;
}

Bounds Mesh::bounds() const
{
    Bounds box;
    for (const MeshVertex& vertex : vertices)
        box.include(vertex.position);
    return box;
}

} // namespace Forge
