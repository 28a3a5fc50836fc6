// The tolerance and the angles of the plane's shapes (shapes.h). Angles are fractions of a turn, counted
// counter-clockwise from the x axis: 0.25 is a quarter turn.
#pragma once

#include "geom2d/pool.h"
#include "geom2d/serialisable.h"

// Two lengths, coordinates or angles that differ by no more than this are taken for equal: 1000 times the
// precision of a float near 1.
inline constexpr float GEOM2D_TOLERANCE = 125.0f / (1 << 20);

constexpr bool GEOM2D_isEqual(double a, double b)
{
    return a - GEOM2D_TOLERANCE <= b && b <= a + GEOM2D_TOLERANCE;
}

float GEOM2D_turnsToRadians(float turns);
float GEOM2D_turnsToDegrees(float turns);
float GEOM2D_radiansToTurns(float radians); // without full turns
float GEOM2D_radiansToDegrees(float radians);
float GEOM2D_degreesToTurns(float degrees); // without full turns
float GEOM2D_degreesToRadians(float degrees);
void GEOM2D_polarToCartesian(float turns, float length, float& x, float& y);
void GEOM2D_cartesianToPolar(float x, float y, float& turns, float& length); // -0.5 to 0.5 turns

namespace Geom2D
{

class Direction;
class Point;

enum AngleUnit : int
{
    ANGLE_RADIANS,
    ANGLE_DEGREES,
    ANGLE_TURNS
};

// Usually lies from 0 to 1. Operations on whole angles wrap negative results into that range; the setters and
// those that end in InPlace, except for subtractInPlace, keep them negative.
class Angle final : public Serialisable, public Pool<Angle, 40>
{
public:
    Angle() = default;
    // Radians and degrees lose their full turns, turns keep them. An unknown unit gives 0.
    Angle(float value, AngleUnit unit);
    explicit Angle(Point point); // the direction from the origin to the point, from 0 up to, not including, 1

    Angle add(Angle other) const;
    Angle subtract(Angle other) const; // from 0 up to, not including, 1
    Angle multiply(float factor) const;
    Angle divide(float divisor) const;
    Angle opposite() const;

    void addInPlace(Angle other);
    void subtractInPlace(Angle other);
    void multiplyInPlace(float factor);
    void divideInPlace(float divisor);
    void assignReduced(Angle other); // without its full turns
    void assignFromDirection(const Direction& direction);

    // Equal within the tolerance, also across the zero direction: 0.99999 equals 0.00001.
    bool isEqual(Angle other) const;
    bool isAtLeast(Angle other) const { return isGreater(other) || isEqual(other); }
    bool isAtMost(Angle other) const { return isLess(other) || isEqual(other); }
    bool isGreater(Angle other) const { return m_turns > other.m_turns; }
    bool isLess(Angle other) const { return m_turns < other.m_turns; }
    // Tells whether the angle lies on the way counter-clockwise from `from` to `to`, ends included.
    bool isBetween(Angle from, Angle to) const;

    float getTurns() const { return m_turns; }
    float toRadians() const { return GEOM2D_turnsToRadians(m_turns); }
    float toDegrees() const { return GEOM2D_turnsToDegrees(m_turns); }
    void setFromRadians(float radians) { m_turns = GEOM2D_radiansToTurns(radians); }
    void setFromDegrees(float degrees) { m_turns = GEOM2D_degreesToTurns(degrees); }

    std::size_t save(std::span<std::byte> room) const override { return saveFloats(room, {m_turns}); }
    std::size_t load(std::span<const std::byte> room) override { return loadFloats(room, {&m_turns}); }

private:
    float m_turns = 0;
};

} // namespace Geom2D
