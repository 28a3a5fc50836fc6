// Lines, rays, segments and half-planes.
#pragma once

#include "geom2d/shape.h"

namespace Geom2D
{

// The line through a point, endless in both directions.
class Line : public Direction, public virtual Shape, public Pool<Line, 10>
{
public:
    Line() = default;
    Line(Point point, Vector along) : Direction(along), m_point(point) {}
    Line(Point point, Angle angle) : Line(point, Vector(angle)) {}
    Line(Point from, Point to) : Line(from, Vector(to, from)) {}
    explicit Line(const Segment& segment);
    explicit Line(const Ray& ray);

    Point getPoint() const { return m_point; }
    void setPoint(Point point) { m_point = point; }
    bool isSameAs(Point point, Vector along) const; // either way along it

    void translate(float byX, float byY) override { m_point.translate(byX, byY); }
    void rotate(Point centre, Angle angle) override;
    std::size_t save(std::span<std::byte> room) const override;
    std::size_t load(std::span<const std::byte> room) override;

private:
    unsigned meet(ShapeRef other, Points points) const override { return meetPair(*this, other, points); }

    Point m_point;
};

class Ray final : public Direction, public Shape, public Pool<Ray, 10>
{
public:
    Ray() = default;
    Ray(Point origin, Vector along) : Direction(along), m_origin(origin) {}
    Ray(Point origin, Point through) : Ray(origin, Vector(through, origin)) {}

    Point getOrigin() const { return m_origin; }
    void setOrigin(Point origin) { m_origin = origin; }
    bool isSameAs(Point origin, Vector along) const;

    void translate(float byX, float byY) override { m_origin.translate(byX, byY); }
    void rotate(Point centre, Angle angle) override;
    std::size_t save(std::span<std::byte> room) const override;
    std::size_t load(std::span<const std::byte> room) override;

private:
    unsigned meet(ShapeRef other, Points points) const override { return meetPair(*this, other, points); }

    Point m_origin;
};

// Moving an end changes the direction, too. The direction's length may differ from the segment's.
class Segment final : public Direction, public Shape, public Pool<Segment, 10>
{
public:
    Segment() = default; // from (0, 0) to (1, 0)
    Segment(Point start, Point end) : Direction(Vector(end, start)), m_start(start), m_end(end) {}
    Segment(Point start, Vector along, float length);
    Segment(Point start, Point towards, float length) : Segment(start, Vector(towards, start), length) {}

    Point getStart() const { return m_start; }
    Point getEnd() const { return m_end; }
    void setStart(Point start) { *this = {start, m_end}; }
    void setEnd(Point end) { *this = {m_start, end}; }
    float getLength() const { return Vector(m_end, m_start).getLength(); }
    void setLength(float length) { *this = {m_start, getVector(), length}; } // moves the end
    bool isSameAs(Point start, Point end) const { return m_start.isEqual(start) && m_end.isEqual(end); }

    void translate(float byX, float byY) override;
    void rotate(Point centre, Angle angle) override;
    std::size_t save(std::span<std::byte> room) const override;
    std::size_t load(std::span<const std::byte> room) override;

private:
    unsigned meet(ShapeRef other, Points points) const override { return meetPair(*this, other, points); }

    Point m_start, m_end{1, 0};
};

// All that lies to the right of a line, as seen along its direction. The line itself is not inside.
class HalfPlane final : public Line, public Region, public Pool<HalfPlane, 5>
{
public:
    enum class Side
    {
        right,
        left // reverses the direction, so that the region lies to its right
    };

    HalfPlane() = default;
    HalfPlane(const Line& boundary, Side side);
    HalfPlane(const Line& boundary, Point inside);
    // The boundary leads through the point towards another point, or along a vector or an angle.
    template<class Along, class SideOrInside>
    HalfPlane(Point point, Along along, SideOrInside side) : HalfPlane(Line(point, along), side)
    {
    }
    HalfPlane(Point point, Vector along, Side side) : HalfPlane(point, along.getAngle(), side) {}

    using Pool<HalfPlane, 5>::operator new;
    using Pool<HalfPlane, 5>::operator delete;

    bool isSameAs(Point point, Vector along) const;
    bool contains(ShapeRef other) const override { return containsPair(*this, other); }
};

} // namespace Geom2D
