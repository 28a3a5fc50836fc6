// What the plane's shapes (shapes.h) can do whatever their class: move, meet and contain each other.
#pragma once

#include "geom2d/point.h"

#include <cstdint>
#include <variant>
#include <vector>

namespace Geom2D
{

class Square;
class RingSector;
class Polygon;
class Circle;
class HalfPlane;
class Ray;
class Segment;
class Line;

// The other shape of a pair: any of these classes, or a point. Lives no longer than the call it is passed to.
class ShapeRef
{
public:
    template<class Object>
    ShapeRef(const Object& object) : m_object(&object)
    {
    }

    // Calls the function with the shape as what it is.
    template<class Function>
    auto visit(const Function& function) const
    {
        return std::visit([&](const auto* object) { return function(*object); }, m_object);
    }

    using Pointer = std::variant<const Square*, const RingSector*, const Polygon*, const Circle*,
                                 const HalfPlane*, const Ray*, const Segment*, const Line*, const Point*>;

private:
    Pointer m_object;
};

using Points = std::span<Point>; // room for results

// Do the work of Shape::intersect and Region::contains for every pair of classes.
unsigned meetPair(ShapeRef first, ShapeRef second, Points points);
bool containsPair(ShapeRef region, ShapeRef other);

class Shape : public Transformable
{
public:
    // Returns in how many points the two boundaries meet, and writes the first of them, as many as there is
    // room for. Two pieces of one straight line that overlap count as one point. A half-plane meets with its
    // boundary line, two squares never do. A point gives 1 if it lies on the boundary (2 on a corner between
    // two sides), and is written in any case.
    unsigned intersect(ShapeRef other, Points points = {}) const { return meet(other, points); }

private:
    virtual unsigned meet(ShapeRef other, Points points) const = 0;
};

// Shape is a virtual base because a half-plane is both a line and a region, but only one shape.
class Region : public virtual Shape
{
public:
    // Tells whether all of the other shape lies inside, without touching the boundary. Squares are an
    // exception: any region but a square "contains" a square that it doesn't meet, unless it lies in the
    // square.
    virtual bool contains(ShapeRef other) const = 0;
};

class Area : public Region
{
public:
    virtual float getArea() const = 0;
    virtual Point getCentroid() const = 0;
};

// The base for an area that consists of several shapes. By itself it meets and contains nothing.
class ShapeGroup : public Area
{
public:
    explicit ShapeGroup(std::size_t capacity) { m_entries.reserve(capacity); }

    void translate(float, float) override {}
    void rotate(Point, Angle) override {}
    bool contains(ShapeRef) const override { return false; }
    float getArea() const override { return 0; }
    Point getCentroid() const override { return {}; }

protected:
    std::vector<std::uint32_t> m_entries;

private:
    unsigned meet(ShapeRef, Points) const override { return 0; }
};

} // namespace Geom2D
