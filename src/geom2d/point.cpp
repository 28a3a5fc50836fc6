/*
 * Does the arithmetic for points and for the directions that lines and vectors share. Turning a
 * point and turning a direction both go through rotateOffset(), the first about a given centre,
 * the second about the origin. setAngle(), setVector() and rotateDirection() all end in
 * copyFrom(), which writes only the offset, so a shape derived from Direction keeps its other
 * fields.
 */
#include "geom2d/point.h"

#include "system/angle.h"

#include <bit>

namespace Geom2D
{

// Returns the offset turned counter-clockwise, then moved by the centre.
static Point rotateOffset(double x, double y, Angle angle, Point centre)
{
    const auto [sine, cosine] = MATH_sincos(angle.getTurns());
    return {float(centre.x + cosine * x - sine * y), float(centre.y + sine * x + cosine * y)};
}

Point::Point(Angle angle, float length)
{
    GEOM2D_polarToCartesian(angle.getTurns(), length, x, y);
}

bool Point::isEqual(Point other) const
{
    return GEOM2D_isEqual(x, other.x) && GEOM2D_isEqual(y, other.y);
}

bool Point::isIdentical(Point other) const
{
    // Unlike ==, this tells 0 from -0, and finds a NaN identical to one with the same bits.
    const auto bits = [](float number) { return std::bit_cast<std::uint32_t>(number); };
    return bits(x) == bits(other.x) && bits(y) == bits(other.y);
}

void Point::rotate(Point centre, Angle angle)
{
    *this = rotateOffset(double(x) - centre.x, double(y) - centre.y, angle, centre);
}

Vector Direction::getVector() const
{
    return {dx, dy};
}

void Direction::setAngle(Angle angle)
{
    setVector(Vector(angle));
}

void Direction::setVector(Vector vector)
{
    copyFrom(vector);
}

void Direction::copyFrom(const Direction& other)
{
    dx = other.dx;
    dy = other.dy;
}

bool Direction::isParallel(const Direction& other) const
{
    // Both are compared at length 1: the cross product is then the sine of the angle between them.
    const double cross = double(dx) * other.dy - double(dy) * other.dx;
    const double square = double(dx) * dx + double(dy) * dy;
    const double otherSquare = double(other.dx) * other.dx + double(other.dy) * other.dy;
    constexpr double kLimit = double(GEOM2D_TOLERANCE) * GEOM2D_TOLERANCE;
    // Squaring both sides avoids roots and divisions: (2, 0) and (-3, 0) have a cross product of 0
    // and pass, and a single zero length passes as 0 <= 0.
    return square + otherSquare > 0 && cross * cross <= kLimit * square * otherSquare;
}

Vector Direction::turnedBy(Angle angle) const
{
    return Vector(getAngle().add(angle));
}

Vector Direction::turnedBackBy(Angle angle) const
{
    return Vector(getAngle().subtract(angle));
}

Vector Direction::plus(float otherDx, float otherDy) const
{
    return {dx + otherDx, dy + otherDy};
}

Vector Direction::minus(float otherDx, float otherDy) const
{
    return {dx - otherDx, dy - otherDy};
}

void Direction::rotateDirection(Angle angle)
{
    setVector(Vector(rotateOffset(dx, dy, angle, {})));
}

float Vector::getLength() const
{
    // The squares need double: that of 1e30 is beyond the range of a float.
    return float(std::sqrt(double(dx) * dx + double(dy) * dy));
}

void Vector::setLength(float length)
{
    *this = Vector(Point(getAngle(), length));
}

} // namespace Geom2D
