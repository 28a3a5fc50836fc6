/*
 * Paints textures texel by texel, over the surface of a mesh or over a flat sheet, and supplies
 * the noise that roughens them. A SurfaceMap first draws the mesh's triangles into texture space,
 * then fills the texels they left bare from their neighbours, and last gives each texel its own
 * coordinates. paintSurface then asks the caller's function for a colour at each of these points.
 * Both painters store their texels row by row.
 */
#include "forge/people/shading.h"

#include "system/colour.h"

namespace People
{

namespace
{

float latticeValue(int x, int y, int z, std::uint32_t seed)
{
    // Unsigned arithmetic wraps, so negative coordinates are hashed as well as positive ones.
    std::uint32_t hash = std::uint32_t(x) * 0x8DA6B343 + std::uint32_t(y) * 0xD8163841 +
                         std::uint32_t(z) * 0xCB1AB31F + seed * 0x9E3779B9;
    hash = (hash ^ hash >> 15) * 0x2C1B3C6D;
    hash = (hash ^ hash >> 13) * 0x297A2D39;
    // The upper 16 bits run from 0 to 65535, which the division maps to 0 to 2, so both -1 and 1
    // can occur.
    return float(hash >> 16) / 32767.5f - 1;
}

void rasterise(SurfaceMap& map, std::vector<bool>& covered, const Forge::MeshVertex& a,
               const Forge::MeshVertex& b, const Forge::MeshVertex& c)
{
    const auto area = [](Forge::Uv p, Forge::Uv q, Forge::Uv r)
    { return (q.u - p.u) * (r.v - p.v) - (q.v - p.v) * (r.u - p.u); };
    // Twice the signed area. Dividing by it cancels the sign, so triangles of either winding are
    // filled.
    const float whole = area(a.uv, b.uv, c.uv), width = float(map.width), height = float(map.height);
    if (whole == 0)
        return;
    const auto [left, right] = std::minmax({a.uv.u, b.uv.u, c.uv.u});
    const auto [top, bottom] = std::minmax({a.uv.v, b.uv.v, c.uv.v});
    for (int y = std::max(int(top * height), 0); y < std::min(int(bottom * height) + 1, map.height); ++y)
        for (int x = std::max(int(left * width), 0); x < std::min(int(right * width) + 1, map.width); ++x)
        {
            // Slightly negative shares still count, so that rounding leaves no gap along an edge
            // shared by two triangles. The later triangle wins there.
            constexpr float kOnEdge = -1e-4f;
            const Forge::Uv at = {(float(x) + 0.5f) / width, (float(y) + 0.5f) / height};
            const float ofA = area(at, b.uv, c.uv) / whole, ofB = area(a.uv, at, c.uv) / whole;
            const float ofC = 1 - ofA - ofB;
            if (std::min({ofA, ofB, ofC}) < kOnEdge)
                continue;
            const auto index = std::size_t(y * map.width + x);
            map.points[index] = {a.position * ofA + b.position * ofB + c.position * ofC,
                                 VEC3_normalize(a.normal * ofA + b.normal * ofB + c.normal * ofC)};
            covered[index] = true;
        }
}

void spreadIntoGaps(SurfaceMap& map, std::vector<bool>& covered)
{
    std::vector<int> queue;
    for (int index = 0; index < std::ssize(covered); ++index)
        if (covered[index])
            queue.push_back(index);
    // The queue grows while it is read. All covered texels spread at once, one step per round, so
    // a gap takes its point from a covered texel that is the fewest steps away.
    for (std::size_t next = 0; next < queue.size(); ++next)
    {
        const int from = queue[next], x = from % map.width;
        // Steps off the picture give a negative index, which is huge as a std::size_t, or one past
        // the end; the size check rejects both.
        for (const int to :
             {x ? from - 1 : -1, x + 1 < map.width ? from + 1 : -1, from - map.width, from + map.width})
            if (std::size_t(to) < covered.size() && !covered[to])
            {
                covered[to] = true;
                map.points[to] = map.points[from];
                queue.push_back(to);
            }
    }
}

} // namespace

float solidNoise(Vector3 point, std::uint32_t seed)
{
    // Rounding down keeps the share within the cell positive: -0.25 lies in cell -1 at 0.75.
    const Vector3 cell = {std::floor(point.x), std::floor(point.y), std::floor(point.z)},
                  within = point - cell;
    const int x = int(cell.x), y = int(cell.y), z = int(cell.z);
    const float shareX = ease(0, 1, within.x), shareY = ease(0, 1, within.y);
    const auto edge = [&](int atY, int atZ)
    { return mix(latticeValue(x, atY, atZ, seed), latticeValue(x + 1, atY, atZ, seed), shareX); };
    const auto face = [&](int atZ) { return mix(edge(y, atZ), edge(y + 1, atZ), shareY); };
    return mix(face(z), face(z + 1), ease(0, 1, within.z));
}

SurfaceMap::SurfaceMap(const Forge::Mesh& mesh, int columns, int rows)
    : width(columns), height(rows), points(std::size_t(columns * rows))
{
    std::vector<bool> covered(points.size());
    for (const auto& [a, b, c] : mesh.triangles)
        rasterise(*this, covered, mesh.vertices[a], mesh.vertices[b], mesh.vertices[c]);
    spreadIntoGaps(*this, covered);
    // This must come last, because spreading copies whole points, including the neighbour's
    // coordinates.
    for (int index = 0; index < std::ssize(points); ++index)
        points[index].uv = {(float(index % width) + 0.5f) / float(width),
                            (float(index / width) + 0.5f) / float(height)};
}

std::uint32_t packTexel(Texel texel)
{
    return Sorvik::Colour::pack(texel.alpha, texel.colour.x, texel.colour.y, texel.colour.z);
}

Forge::Picture paintSurface(const SurfaceMap& map, const std::function<Texel(const SurfacePoint&)>& texelAt)
{
    Forge::Picture picture = {map.width, map.height, {}};
    for (const SurfacePoint& point : map.points)
        picture.pixels.push_back(packTexel(texelAt(point)));
    return picture;
}

Forge::Picture paintSheet(int width, int height, const std::function<Texel(Forge::Uv)>& texelAt)
{
    Forge::Picture picture = {width, height, {}};
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            picture.pixels.push_back(
                packTexel(texelAt({(float(x) + 0.5f) / float(width), (float(y) + 0.5f) / float(height)})));
    return picture;
}

} // namespace People
