// Circles and sectors of rings.
#pragma once

#include "geom2d/linear.h"

namespace Geom2D
{

// The disc, for what it contains; its boundary, for what it meets.
class Circle final : public Area, public Pool<Circle, 50>
{
public:
    Circle() = default;
    Circle(Point centre, float radius) : m_centre(centre), m_radius(radius) {}

    Point getCentre() const { return m_centre; }
    float getRadius() const { return m_radius; }
    void setRadius(float radius) { m_radius = radius; }
    bool isEqual(const Circle& other) const; // the centre within the tolerance, the radius exactly

    // A point on the boundary is inside. It must lie there exactly to meet the circle.
    bool contains(ShapeRef other) const override { return containsPair(*this, other); }
    float getArea() const override;
    Point getCentroid() const override { return m_centre; }

    void translate(float byX, float byY) override { m_centre.translate(byX, byY); }
    void rotate(Point centre, Angle angle) override { m_centre.rotate(centre, angle); }
    std::size_t save(std::span<std::byte> room) const override;
    std::size_t load(std::span<const std::byte> room) override;

private:
    unsigned meet(ShapeRef other, Points points) const override { return meetPair(*this, other, points); }

    Point m_centre;
    float m_radius = 1;
};

// The part of a ring, or of a disc, that lies between two angles, counter-clockwise from the first. The inner
// arc does not belong to it.
class RingSector final : public Area, public Pool<RingSector, 10>
{
public:
    enum class Corner
    {
        startInner,
        startOuter,
        endInner,
        endOuter
    };

    RingSector() = default; // a quarter of a disc
    RingSector(Point centre, Angle start, Angle end, float innerRadius, float outerRadius);

    Point getCentre() const { return m_centre; }
    void setCentre(Point centre) { m_centre = centre; }
    Angle getStart() const { return m_start; }
    Angle getEnd() const { return m_end; }
    void setAngles(Angle start, Angle end); // keeps them without full turns, from 0 up to, not including, 1
    void setStart(Angle start) { setAngles(start, m_end); }
    void setEnd(Angle end) { setAngles(m_start, end); }
    float getInnerRadius() const { return m_innerRadius; }
    void setInnerRadius(float radius) { m_innerRadius = radius; }
    float getOuterRadius() const { return m_outerRadius; }
    void setOuterRadius(float radius) { m_outerRadius = radius; }

    Point getCorner(Corner corner) const;
    Segment getStartEdge() const { return {getCorner(Corner::startInner), getCorner(Corner::startOuter)}; }
    Segment getEndEdge() const { return {getCorner(Corner::endInner), getCorner(Corner::endOuter)}; }
    Circle getInnerCircle() const { return {m_centre, m_innerRadius}; }
    Circle getOuterCircle() const { return {m_centre, m_outerRadius}; }

    bool contains(ShapeRef other) const override { return containsPair(*this, other); }
    float getArea() const override;
    Point getCentroid() const override;

    void translate(float byX, float byY) override { m_centre.translate(byX, byY); }
    void rotate(Point centre, Angle angle) override;
    std::size_t save(std::span<std::byte> room) const override;
    std::size_t load(std::span<const std::byte> room) override;

private:
    unsigned meet(ShapeRef other, Points points) const override { return meetPair(*this, other, points); }
    double getSweep() const; // in turns

    Point m_centre;
    Angle m_start, m_end{0.25f, ANGLE_TURNS};
    float m_innerRadius = 0, m_outerRadius = 1;
};

} // namespace Geom2D
