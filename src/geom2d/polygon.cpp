/*
 * Edits, measures and stores polygons and squares as rings of corners, the last joined to the
 * first. Each successful edit of a polygon leaves m_changed set, so that the next isValid() checks
 * the sides again; getArea() relies on isValid(), and getCentroid() on getArea(). Both shapes take
 * their area from signedArea(), whose sign also tells which way the corners run.
 */
#include "geom2d/polygon.h"

#include "system/byte_order.h"

namespace Geom2D
{

Polygon::Polygon(std::span<const Point> vertices)
{
    for (const Point& vertex : vertices)
        appendVertex(vertex);
}

Polygon::Polygon(std::span<const HalfPlane> sides)
{
    for (std::size_t i = 0; i < sides.size(); i++)
        if (Point vertex; sides[i].intersect(sides[(i + 1) % sides.size()], {&vertex, 1}) > 0)
            appendVertex(vertex);
}

std::unique_ptr<Polygon> Polygon::makeRegular(Point centre, float radius, std::size_t vertices, Angle angle)
{
    // The count is tested before `new`, so a refused call takes no slot. A count of 0 gives an
    // empty polygon.
    std::unique_ptr<Polygon> polygon(vertices <= kMostVertices ? new Polygon : nullptr);
    for (std::size_t i = 0; polygon && i < vertices; i++)
        polygon->appendVertex(
            centre.sum(Point(angle.add({float(i) / float(vertices), ANGLE_TURNS}), radius)));
    return polygon;
}

bool Polygon::insertVertex(std::size_t index, Point vertex)
{
    if (m_count == kMostVertices || index > m_count)
        return false;
    // Copies from the back because the ranges overlap: with 4 vertices and index 1, slots 1 to 3
    // move to 2 to 4. The test for a full polygon guarantees the free slot.
    std::copy_backward(&m_vertices[index], &m_vertices[m_count], &m_vertices[m_count] + 1);
    m_vertices[index] = vertex;
    m_count++;
    m_changed = true;
    return true;
}

bool Polygon::removeVertex(std::size_t index)
{
    if (index >= m_count)
        return false;
    std::copy(m_vertices.begin() + std::ptrdiff_t(index) + 1, m_vertices.begin() + std::ptrdiff_t(m_count),
              m_vertices.begin() + std::ptrdiff_t(index));
    m_count--;
    m_changed = true;
    return true;
}

bool Polygon::setVertex(std::size_t index, Point vertex)
{
    if (index >= m_count)
        return false;
    m_vertices[index] = vertex;
    m_changed = true;
    return true;
}

bool Polygon::isEqual(const Polygon& other) const
{
    return std::ranges::equal(getVertices(), other.getVertices(),
                              [](Point a, Point b) { return a.isEqual(b); });
}

bool Polygon::isValid() const
{
    // The result is kept until a vertex changes. Code that writes to m_vertices must set
    // m_changed, or the old result stays in use.
    if (m_changed)
        m_valid = checkSides();
    m_changed = false;
    return m_valid;
}

bool Polygon::checkSides() const
{
    const auto side = [&](std::size_t i) { return Segment(m_vertices[i], m_vertices[(i + 1) % m_count]); };
    const auto isFinite = [](Point vertex) { return std::isfinite(vertex.x) && std::isfinite(vertex.y); };
    if (m_count < 3 || !std::ranges::all_of(getVertices(), isFinite))
        return false;
    for (std::size_t i = 0; i < m_count; i++)
        for (std::size_t j = i + 1; j <= m_count; j++)
            if (Point point; side(i).intersect(side(j % m_count), {&point, 1}) > 0 &&
                             !point.isEqual(side(i).getStart()) && !point.isEqual(side(i).getEnd()))
                return false;
    return true;
}

Angle Polygon::getTurnAngle(std::size_t index) const
{
    if (index >= m_count)
        return {};
    const Point vertex = m_vertices[index], previous = m_vertices[(index + m_count - 1) % m_count],
                next = m_vertices[(index + 1) % m_count];
    // Vector takes its end before its start, so both run backwards along the boundary, which
    // leaves the turn the same: at (1, 0), between (0, 0) and (1, 1), they are (-1, 0) and (0,
    // -1), a quarter turn.
    return Vector(previous, vertex).angleTo(Vector(vertex, next));
}

bool Polygon::isConvex() const
{
    for (std::size_t i = 0; i < m_count; i++)
        // At a vertex on a straight side, rounding may turn 0 into nearly a full turn.
        if (const Angle turn = getTurnAngle(i); turn.toDegrees() > 180 && !turn.isEqual({}))
            return false;
    return true;
}

// Returns twice the area of the triangle between the origin and the side that begins at a vertex: negative if
// the side runs clockwise.
static double crossSide(std::span<const Point> vertices, std::size_t index)
{
    const Point a = vertices[index], b = vertices[(index + 1) % vertices.size()];
    return double(a.x) * b.y - double(b.x) * a.y;
}

// Positive if the vertices run counter-clockwise.
static double signedArea(std::span<const Point> vertices)
{
    double sum = 0;
    for (std::size_t i = 0; i < vertices.size(); i++)
        sum += crossSide(vertices, i);
    return sum / 2;
}

float Polygon::getArea() const
{
    return isValid() ? float(std::fabs(signedArea(getVertices()))) : 0;
}

Point Polygon::getCentroid() const
{
    // Covers invalid polygons, too, and keeps the divisor below from being 0. The array has a
    // fixed size, so its first slot exists even without vertices.
    if (getArea() == 0)
        return m_vertices[0];
    double x = 0, y = 0;
    for (std::size_t i = 0; i < m_count; i++)
    {
        const Point a = m_vertices[i], b = m_vertices[(i + 1) % m_count];
        x += (double(a.x) + b.x) * crossSide(getVertices(), i);
        y += (double(a.y) + b.y) * crossSide(getVertices(), i);
    }
    // The sums and the divisor change sign together, so the order of the vertices does not matter.
    // For (0, 0), (3, 0), (0, 3), x is 3 * 9 = 27, the divisor 6 * 4.5 = 27, and the result 1.
    const double divisor = 6 * signedArea(getVertices());
    return {float(x / divisor), float(y / divisor)};
}

void Polygon::translate(float byX, float byY)
{
    for (Point& vertex : m_vertices)
        vertex.translate(byX, byY);
    m_changed = true;
}

void Polygon::rotate(Point centre, Angle angle)
{
    for (Point& vertex : m_vertices)
        vertex.rotate(centre, angle);
    m_changed = true;
}

// The number of vertices, then the vertices.
std::size_t Polygon::save(std::span<std::byte> room) const
{
    std::size_t size = sizeof(std::uint32_t);
    // Tested before the first write, so a room that is too small stays untouched. A triangle needs
    // 4 + 3 * 2 * 4 = 28 bytes.
    if (room.size() < size + m_count * 2 * sizeof(float))
        return 0;
    BYTES_writeLittle<std::uint32_t>(room.data(), std::uint32_t(m_count));
    for (const Point& vertex : getVertices())
        size += vertex.save(room.subspan(size));
    return size;
}

std::size_t Polygon::load(std::span<const std::byte> room)
{
    std::size_t size = sizeof(std::uint32_t);
    const std::size_t count = room.size() < size ? 0 : BYTES_readLittle<std::uint32_t>(room.data());
    if (room.size() < size || count > kMostVertices)
        return 0;
    // Loading into a local polygon keeps this one as it was if the record breaks off. The final
    // assignment also copies m_changed, still true there, so validity is checked anew.
    Polygon loaded;
    for (std::size_t i = 0; i < count; i++)
    {
        Point vertex;
        const std::size_t read = vertex.load(room.subspan(size));
        if (read == 0)
            return 0;
        loaded.appendVertex(vertex);
        size += read;
    }
    *this = loaded;
    return size;
}

// These corners run clockwise from the upper left, those of the default square counter-clockwise;
// hence the absolute value in getArea() and the test in save().
Square::Square(Point centre, float halfSide, Angle angle)
    : m_corners{centre.sum({-halfSide, halfSide}), centre.sum({halfSide, halfSide}),
                centre.sum({halfSide, -halfSide}), centre.sum({-halfSide, -halfSide})}
{
    if (!GEOM2D_isEqual(angle.getTurns(), 0))
        rotate(centre, angle);
}

float Square::getArea() const
{
    return float(std::fabs(signedArea(m_corners)));
}

Point Square::getCentroid() const
{
    const auto middle = [&](float Point::*axis)
    { return float((double(m_corners[0].*axis) + m_corners[2].*axis) / 2); };
    return {middle(&Point::x), middle(&Point::y)};
}

void Square::translate(float byX, float byY)
{
    for (Point& corner : m_corners)
        corner.translate(byX, byY);
}

void Square::rotate(Point centre, Angle angle)
{
    for (Point& corner : m_corners)
        corner.rotate(centre, angle);
}

std::size_t Square::save(std::span<std::byte> room) const
{
    // load() builds the square to the left of the stored side, so a clockwise one stores its first
    // side reversed: (-1, 1), (1, 1) is saved as (1, 1), (-1, 1), with the square below.
    const bool runsClockwise = signedArea(m_corners) < 0;
    const Point from = m_corners[runsClockwise ? 1 : 0], to = m_corners[runsClockwise ? 0 : 1];
    return saveFloats(room, {from.x, from.y, to.x, to.y});
}

std::size_t Square::load(std::span<const std::byte> room)
{
    Point from, to;
    const std::size_t size = loadFloats(room, {&from.x, &from.y, &to.x, &to.y});
    if (size > 0)
    {
        const Vector side(to, from);
        // The side turned a quarter counter-clockwise, (-2, 0) to (0, -2), leads from each stored
        // corner to its other neighbour.
        const Point left(-side.dy, side.dx);
        m_corners = {from, to, to.sum(left), from.sum(left)};
    }
    return size;
}

} // namespace Geom2D
