// Points and directions, of which the plane's shapes (shapes.h) are made.
#pragma once

#include "geom2d/angle.h"

namespace Geom2D
{

class Vector;

class Transformable : public Serialisable
{
public:
    virtual void translate(float byX, float byY) = 0;
    virtual void rotate(Point centre, Angle angle) = 0; // counter-clockwise
};

class Point final : public Transformable, public Pool<Point, 40>
{
public:
    float x = 0, y = 0;

    Point() = default;
    Point(float fromX, float fromY) : x(fromX), y(fromY) {}
    Point(Angle angle, float length); // seen from the origin

    bool isEqual(Point other) const;     // each coordinate within the tolerance
    bool isIdentical(Point other) const; // bit for bit
    Point sum(Point other) const { return {x + other.x, y + other.y}; }
    Point difference(Point other) const { return {x - other.x, y - other.y}; }
    void addInPlace(Point other) { *this = sum(other); }
    void subtractInPlace(Point other) { *this = difference(other); }

    void translate(float byX, float byY) override { addInPlace({byX, byY}); }
    void rotate(Point centre, Angle angle) override;
    std::size_t save(std::span<std::byte> room) const override { return saveFloats(room, {x, y}); }
    std::size_t load(std::span<const std::byte> room) override { return loadFloats(room, {&x, &y}); }
};

// What lines, rays, segments, half-planes and vectors have in common: a direction, given by an offset of any
// length.
class Direction : public Transformable
{
public:
    float dx = 1, dy = 0;

    Angle getAngle() const { return Angle(Point(dx, dy)); }
    Vector getVector() const;
    void setAngle(Angle angle); // with length 1
    void setVector(Vector vector);
    void copyFrom(const Direction& other);

    // Returns the turn counter-clockwise from this direction to the other.
    Angle angleTo(const Direction& other) const { return other.getAngle().subtract(getAngle()); }
    // Opposite directions are parallel. A direction of length 0 is parallel to all but another one.
    bool isParallel(const Direction& other) const;
    float dot(const Direction& other) const { return float(double(dx) * other.dx + double(dy) * other.dy); }
    // The dot product with the other direction's mirror image, whose dx has the opposite sign.
    float dotMirrored(const Direction& other) const
    {
        return float(double(dy) * other.dy - double(dx) * other.dx);
    }

    Vector turnedBy(Angle angle) const;     // counter-clockwise; of length 1
    Vector turnedBackBy(Angle angle) const; // clockwise; of length 1
    Vector plus(float otherDx, float otherDy) const;
    Vector minus(float otherDx, float otherDy) const;

protected:
    Direction() = default;
    Direction(float fromDx, float fromDy) : dx(fromDx), dy(fromDy) {}
    void rotateDirection(Angle angle);
};

// A direction without a place.
class Vector final : public Direction, public Pool<Vector, 10>
{
public:
    Vector() = default;
    Vector(float fromDx, float fromDy) : Direction(fromDx, fromDy) {}
    explicit Vector(Point point) : Direction(point.x, point.y) {}
    explicit Vector(Angle angle) : Vector(Point(angle, 1)) {}
    Vector(Point to, Point from) : Vector(to.difference(from)) {}

    float getLength() const;
    void setLength(float length); // a vector of length 0 gets the direction of the x axis
    void setAngleKeepLength(Angle angle) { *this = Vector(Point(angle, getLength())); }
    void normalise() { setLength(1); }

    void translate(float, float) override {}
    void rotate(Point, Angle angle) override { rotateDirection(angle); }
    std::size_t save(std::span<std::byte> room) const override { return saveFloats(room, {dx, dy}); }
    std::size_t load(std::span<const std::byte> room) override { return loadFloats(room, {&dx, &dy}); }
};

} // namespace Geom2D
