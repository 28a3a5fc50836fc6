/*
 * Implements the straight shapes, each of which combines an inherited direction with one or two
 * points of its own. The two parts are stored separately, so rotating must turn both, while
 * translating moves points alone. A half-plane is a line whose direction decides which side is
 * inside, so choosing a side means keeping or reversing that direction.
 */
#include "geom2d/linear.h"

namespace Geom2D
{

Line::Line(const Segment& segment) : Line(segment.getStart(), segment.getEnd()) {}

Line::Line(const Ray& ray) : Line(ray.getOrigin(), ray.getVector()) {}

bool Line::isSameAs(Point point, Vector along) const
{
    // The stored points may differ, since any point on the line describes it equally well.
    return intersect(point) > 0 && isParallel(along);
}

void Line::rotate(Point centre, Angle angle)
{
    m_point.rotate(centre, angle);
    rotateDirection(angle);
}

std::size_t Line::save(std::span<std::byte> room) const
{
    return saveFloats(room, {m_point.x, m_point.y, dx, dy});
}

std::size_t Line::load(std::span<const std::byte> room)
{
    return loadFloats(room, {&m_point.x, &m_point.y, &dx, &dy});
}

bool Ray::isSameAs(Point origin, Vector along) const
{
    // Parallel also covers the opposite direction, which the positive dot product rules out.
    return m_origin.isEqual(origin) && isParallel(along) && dot(along) > 0;
}

void Ray::rotate(Point centre, Angle angle)
{
    m_origin.rotate(centre, angle);
    rotateDirection(angle);
}

std::size_t Ray::save(std::span<std::byte> room) const
{
    return saveFloats(room, {m_origin.x, m_origin.y, dx, dy});
}

std::size_t Ray::load(std::span<const std::byte> room)
{
    return loadFloats(room, {&m_origin.x, &m_origin.y, &dx, &dy});
}

Segment::Segment(Point start, Vector along, float length)
    : Direction(along), m_start(start), m_end(start.sum(Point(along.getAngle(), length)))
{
}

void Segment::translate(float byX, float byY)
{
    m_start.translate(byX, byY);
    m_end.translate(byX, byY);
}

void Segment::rotate(Point centre, Angle angle)
{
    m_start.rotate(centre, angle);
    m_end.rotate(centre, angle);
    rotateDirection(angle);
}

std::size_t Segment::save(std::span<std::byte> room) const
{
    return saveFloats(room, {m_start.x, m_start.y, m_end.x, m_end.y});
}

std::size_t Segment::load(std::span<const std::byte> room)
{
    const std::size_t size = loadFloats(room, {&m_start.x, &m_start.y, &m_end.x, &m_end.y});
    // Only the ends are saved, so the direction is rebuilt from them, and only after a load that
    // returned a size.
    if (size > 0)
        setVector(Vector(m_end, m_start));
    return size;
}

HalfPlane::HalfPlane(const Line& boundary, Side side) : Line(boundary)
{
    if (side == Side::left)
        setAngle(getAngle().opposite());
}

HalfPlane::HalfPlane(const Line& boundary, Point inside) : Line(boundary)
{
    // A point on the boundary is not inside either, so it reverses the direction as well.
    if (!contains(inside))
        setAngle(getAngle().opposite());
}

bool HalfPlane::isSameAs(Point point, Vector along) const
{
    // The same line taken the other way has its region on the opposite side, hence the check of
    // the sign.
    return Line::isSameAs(point, along) && dot(along) > 0;
}

} // namespace Geom2D
