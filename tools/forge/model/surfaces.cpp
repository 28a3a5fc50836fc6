/*
 * Makes meshes out of rectangular sheets of vertices. A callback places each vertex by its texture
 * coordinates, column or row, and sheet joins neighbours into quads; grid, loft and sweep build on
 * it, while quad, box and sphere go through grid. A loft refines its rings along a spline first,
 * and both loft and sweep measure lengths before they place a vertex. Normals come last, from the
 * finished positions.
 */
#include "forge/model/surfaces.h"

#include "forge/forge.h"

#include <numbers>

namespace Forge
{

namespace
{

constexpr float kFullTurn = 2 * std::numbers::pi_v<float>;

// The same as grid, by column and row and without normals.
Mesh sheet(std::size_t columns, std::size_t rows,
           const std::function<void(MeshVertex&, std::size_t column, std::size_t row)>& vertexAt)
{
    Mesh mesh;
    for (std::size_t row = 0; row <= rows; ++row)
        for (std::size_t column = 0; column <= columns; ++column)
        {
            MeshVertex vertex{.uv = {float(column) / float(columns), float(row) / float(rows)}};
            vertex.uv2 = vertex.uv;
            vertexAt(vertex, column, row);
            // Counts on add numbering the vertices in order. With 2 columns, vertex 4 is in row 1,
            // column 1 and closes the quad 0, 3, 4, 1. In row 0 the subtraction wraps round, but
            // the result is not used there.
            const auto index = mesh.add(vertex), above = index - std::uint32_t(columns + 1);
            if (row && column)
                mesh.addQuad(above - 1, index - 1, index, above);
        }
    return mesh;
}

// The Catmull-Rom spline between b and c.
template<class Value>
Value spline(Value a, Value b, Value c, Value d, float t)
{
    return b + ((c - a) + ((2 * a - 5 * b + 4 * c - d) + (3 * (b - c) + d - a) * t) * t) * (t / 2);
}

std::vector<LoftRing> interpolateRings(std::span<const LoftRing> rings, int steps)
{
    std::vector<LoftRing> all;
    for (std::size_t i = 0; i + 1 < rings.size(); ++i)
        for (int step = 0; step < steps; ++step)
        {
            const float t = float(step) / float(steps);
            // Beyond the ends the spline goes on in a straight line.
            const auto at = [&](auto member)
            {
                const auto b = rings[i].*member, c = rings[i + 1].*member;
                return spline(i ? rings[i - 1].*member : 2 * b - c, b, c,
                              i + 2 < rings.size() ? rings[i + 2].*member : 2 * c - b, t);
            };
            // The spline can overshoot: widths of 4, 0, 0, 0 give -0.25 halfway between the middle
            // two, hence the floor at 0. Squareness and weights are mixed linearly, which keeps
            // them between those of the two rings.
            all.push_back({at(&LoftRing::centre), std::max(at(&LoftRing::width), 0.0f),
                           std::max(at(&LoftRing::depth), 0.0f),
                           std::lerp(rings[i].squareness, rings[i + 1].squareness, t),
                           mixWeights(rings[i].weights, rings[i + 1].weights, t)});
        }
    // Each stretch leaves out its end, so the last ring is still to come. Three rings at 4 steps
    // make 9.
    all.push_back(rings.back());
    return all;
}

// Returns the distance from the first point to each, along the line through them.
std::vector<float> distancesAlong(const std::vector<Vector3>& points)
{
    std::vector<float> distances{0};
    for (std::size_t i = 1; i < points.size(); ++i)
        distances.push_back(distances.back() + VEC3_distance(points[i - 1], points[i]));
    // Also stops a NaN and a path of one point or none, so callers may divide by the last
    // distance.
    if (!(distances.back() > 0))
        throw Error("a loft or sweep needs a length");
    return distances;
}

// At a squareness of 2 the power is 1 and changes nothing; at 4 it is 0.5 and lifts 0.707 to 0.84,
// which pushes the corners out.
float superellipse(float value, float squareness)
{
    constexpr float kNoise = 1e-6f; // of a sine that should be 0; the power would magnify it
    return std::abs(value) < kNoise ? 0 : std::copysign(std::pow(std::abs(value), 2 / squareness), value);
}

} // namespace

Mesh grid(int columns, int rows, const std::function<void(MeshVertex&)>& vertexAt)
{
    if (columns < 1 || rows < 1)
        throw Error("a grid needs a column and a row");
    return sheet(std::size_t(columns), std::size_t(rows),
                 [&](MeshVertex& vertex, std::size_t, std::size_t) { vertexAt(vertex); })
        .smoothNormals();
}

Mesh quad(Vector3 topLeft, Vector3 topRight, Vector3 bottomRight, Vector3 bottomLeft, int columns, int rows)
{
    return grid(columns, rows,
                [&](MeshVertex& vertex)
                {
                    const Vector3 top = topLeft + (topRight - topLeft) * vertex.uv.u;
                    const Vector3 bottom = bottomLeft + (bottomRight - bottomLeft) * vertex.uv.u;
                    vertex.position = top + (bottom - top) * vertex.uv.v;
                });
}

Mesh box(Vector3 least, Vector3 most)
{
    // The corners are numbered by their bits: 1 is most.x, 2 most.y and 4 most.z.
    constexpr int kFaces[6][4] = {{6, 7, 5, 4}, {7, 3, 1, 5}, {3, 2, 0, 1},
                                  {2, 6, 4, 0}, {2, 3, 7, 6}, {4, 5, 1, 0}};
    // Corner 6, for instance, is 2 + 4: least.x, most.y, most.z, the top left of the face towards
    // +z.
    const auto corner = [&](int bits) {
        return Vector3{(bits & 1 ? most : least).x, (bits & 2 ? most : least).y, (bits & 4 ? most : least).z};
    };
    Mesh mesh;
    for (const auto& [a, b, c, d] : kFaces)
        mesh.append(quad(corner(a), corner(b), corner(c), corner(d)));
    return mesh;
}

Mesh sphere(float radius, int sides, int rows)
{
    return grid(sides, rows,
                [&](MeshVertex& vertex)
                {
                    const float heading = (vertex.uv.u - 0.5f) * kFullTurn,
                                fromTop = vertex.uv.v * kFullTurn / 2;
                    // A squareness of 2 only removes the noise: the sine at the bottom becomes
                    // exactly 0, so the whole last row meets in one point.
                    const float across = superellipse(std::sin(fromTop), 2);
                    vertex.position =
                        Vector3{across * std::sin(heading), std::cos(fromTop), across * std::cos(heading)} *
                        radius;
                })
        .forEachVertex([](MeshVertex& vertex) { vertex.normal = VEC3_normalize(vertex.position); });
}

Mesh loft(std::span<const LoftRing> given, const LoftOptions& options)
{
    if (given.size() < 2 || options.sides < 3 || options.steps < 1)
        throw Error("a loft needs two rings and three sides");
    const std::vector<LoftRing> rings = interpolateRings(given, options.steps);
    std::vector<Vector3> centres;
    for (const LoftRing& ring : rings)
        centres.push_back(ring.centre);
    const std::vector<float> distances = distancesAlong(centres);
    const std::size_t last = rings.size() - 1;

    const auto vertexAt = [&](MeshVertex& vertex, std::size_t, std::size_t row)
    {
        // Rings with one centre, such as those of a flat end, take their direction from the next ones.
        Vector3 along = options.parallelRings ? centres[last] - centres[0] : Vector3();
        // Takes the rings on both sides, then reaches further out until two centres differ. The
        // min calls keep both indices within the rings. With parallelRings this only runs if the
        // first and last centres coincide.
        for (std::size_t reach = 1; along == Vector3() && reach <= last; ++reach)
            along = centres[std::min(row + reach, last)] - centres[row - std::min(reach, row)];
        // options.front need not be at right angles to the loft, so the front is worked out anew
        // from right. For a loft straight down with its front at +z, right is +x.
        const Vector3 right = VEC3_normalize(VEC3_cross(options.front, along));
        const Vector3 front = VEC3_normalize(VEC3_cross(along, right));
        const LoftRing& ring = rings[row];
        const float heading = (vertex.uv.u - 0.5f) * kFullTurn;
        vertex.position = ring.centre +
                          right * (superellipse(std::sin(heading), ring.squareness) * ring.width / 2) +
                          front * (superellipse(std::cos(heading), ring.squareness) * ring.depth / 2);
        // Follows the length, not the row: centres at 0, 1 and 4 get v of 0, 0.25 and 1. uv2 keeps
        // the even spacing from sheet.
        vertex.uv.v = distances[row] / distances[last];
        vertex.weights = ring.weights;
    };
    return sheet(std::size_t(options.sides), last, vertexAt).smoothNormals();
}

Mesh sweep(std::span<const SectionPoint> section, std::span<const Vector3> givenPath,
           const SweepOptions& options)
{
    std::vector<Vector3> path(givenPath.begin(), givenPath.end()), outline;
    if (options.closedPath && !path.empty())
        path.push_back(path.front());
    for (const SectionPoint& point : section)
        outline.push_back({point.right, point.up, 0});
    const std::vector<float> alongPath = distancesAlong(path), alongSection = distancesAlong(outline);
    const std::size_t last = path.size() - 1;
    const auto direction = [&](std::size_t leg) { return VEC3_normalize(path[leg + 1] - path[leg]); };

    const auto vertexAt = [&](MeshVertex& vertex, std::size_t column, std::size_t row)
    {
        // On a closed path the first and last columns are the same point, and both get the last
        // leg as incoming and the first as outgoing, so the seam fits. An open end uses its one
        // leg for both, which cuts it off square.
        const Vector3 in = direction(column ? column - 1 : options.closedPath ? last - 1 : 0);
        const Vector3 out = direction(column < last ? column : options.closedPath ? 0 : last - 1);
        const Vector3 right = VEC3_normalize(VEC3_cross(in, options.up)), up = VEC3_cross(right, in);
        const Vector3 offset = right * section[row].right + up * section[row].up;
        // The point slides along the incoming leg into the plane that halves the corner.
        const Vector3 mitre = in + out;
        // Where the path turns right from +x to +z, an offset of (0, 0, 1) becomes (-1, 0, 1),
        // which lies in that plane. The path must not double straight back, as in + out would be
        // 0.
        vertex.position = path[column] + offset - in * (VEC3_dot(offset, mitre) / VEC3_dot(in, mitre));
        vertex.uv = {alongPath[column], alongSection[row]};
        vertex.uv2 = {alongPath[column] / alongPath.back(), alongSection[row] / alongSection.back()};
    };
    return sheet(last, section.size() - 1, vertexAt).smoothNormals(options.creaseDegrees);
}

std::vector<SectionPoint> circleSection(float radius, int sides)
{
    std::vector<SectionPoint> section;
    for (int side = 0; side <= sides; ++side)
    {
        // The remainder brings the last point back to angle 0, so it equals the first exactly and
        // the section closes.
        const float angle = kFullTurn * float(side % sides) / float(sides);
        section.push_back({radius * std::sin(angle), radius * std::cos(angle)});
    }
    return section;
}

} // namespace Forge
