/*
 * Converts angles between turns, radians and degrees, and carries out the arithmetic of Angle,
 * which holds its value in m_turns. That arithmetic runs in double and is narrowed to float at the
 * end. Operations that return a new angle pass through fromTurns and so through the constructor,
 * which lifts negative values. Several in-place ones write m_turns directly and skip that step, so
 * it can be negative, and it can exceed 1 when an angle is built from turns.
 */
#include "geom2d/angle.h"

#include "geom2d/point.h"
#include "system/angle.h"

static constexpr float kTurnsPerDegree = 1 / 360.0f;

float GEOM2D_turnsToRadians(float turns)
{
    return float(double(kRadiansPerTurn) * turns);
}

float GEOM2D_turnsToDegrees(float turns)
{
    return turns * 360;
}

float GEOM2D_radiansToTurns(float radians)
{
    // The remainder keeps the sign of the input, so minus one and a half turns becomes -0.5, not
    // 0.5.
    return float(std::fmod(double(radians), double(kRadiansPerTurn)) / kRadiansPerTurn);
}

float GEOM2D_radiansToDegrees(float radians)
{
    return float(double(radians) / kRadiansPerTurn * 360);
}

float GEOM2D_degreesToTurns(float degrees)
{
    return float(std::fmod(double(degrees), 360) * kTurnsPerDegree);
}

float GEOM2D_degreesToRadians(float degrees)
{
    return float(double(kRadiansPerTurn) * degrees * kTurnsPerDegree);
}

void GEOM2D_polarToCartesian(float turns, float length, float& x, float& y)
{
    const SineCosine direction = MATH_sincos(turns);
    x = length * direction.cosine;
    y = length * direction.sine;
}

void GEOM2D_cartesianToPolar(float x, float y, float& turns, float& length)
{
    turns = MATH_atan2(y, x);
    length = float(std::sqrt(double(x) * x + double(y) * y));
}

namespace Geom2D
{

static double wrapNegative(double turns)
{
    // trunc rounds towards zero, so -1.25 becomes -1.25 + 1 + 1 = 0.75. Exactly -1 becomes 1, and
    // positive values keep their full turns.
    return turns < 0 ? turns - std::trunc(turns) + 1 : turns;
}

static double dropFullTurns(double turns)
{
    return std::fmod(turns, 1.0);
}

// Returns the same direction from 0 up to, not including, 1. Rounding to a float may reach 1.
static float wrapBelowOne(double turns)
{
    const double rest = dropFullTurns(turns);
    // A tiny negative rest such as -1e-9 ends just below 1 as a double but at exactly 1 as a
    // float, hence the check after narrowing.
    const float wrapped = float(rest < 0 ? rest + 1 : rest);
    return wrapped < 1 ? wrapped : 0;
}

static Angle fromTurns(double turns)
{
    return {float(turns), ANGLE_TURNS};
}

Angle::Angle(float value, AngleUnit unit)
{
    switch (unit)
    {
    case ANGLE_RADIANS:
        value = GEOM2D_radiansToTurns(value);
        break;
    case ANGLE_DEGREES:
        value = GEOM2D_degreesToTurns(value);
        break;
    case ANGLE_TURNS:
        break;
    default:
        return;
    }
    m_turns = float(wrapNegative(value));
}

Angle::Angle(Point point) : m_turns(wrapBelowOne(MATH_atan2(point.y, point.x))) {}

Angle Angle::add(Angle other) const
{
    return fromTurns(dropFullTurns(double(m_turns) + other.m_turns));
}

Angle Angle::subtract(Angle other) const
{
    return fromTurns(wrapBelowOne(double(m_turns) - other.m_turns));
}

Angle Angle::multiply(float factor) const
{
    return fromTurns(dropFullTurns(double(factor) * m_turns));
}

Angle Angle::divide(float divisor) const
{
    return fromTurns(dropFullTurns(double(m_turns) / divisor));
}

Angle Angle::opposite() const
{
    return fromTurns(dropFullTurns(std::fabs(m_turns + 0.5)));
}

void Angle::addInPlace(Angle other)
{
    m_turns = float(dropFullTurns(double(m_turns) + other.m_turns));
}

void Angle::subtractInPlace(Angle other)
{
    *this = subtract(other);
}

void Angle::multiplyInPlace(float factor)
{
    // Nothing wraps here: 0.25 times -1 stays -0.25, whereas multiply returns 0.75.
    m_turns = float(dropFullTurns(double(m_turns) * factor));
}

void Angle::divideInPlace(float divisor)
{
    m_turns = float(dropFullTurns(double(m_turns) / divisor));
}

void Angle::assignReduced(Angle other)
{
    m_turns = float(dropFullTurns(other.m_turns));
}

void Angle::assignFromDirection(const Direction& direction)
{
    *this = direction.getAngle();
}

bool Angle::isEqual(Angle other) const
{
    // Angles on either side of zero differ by almost a full turn, so a difference near 1 counts as
    // equal just like one near 0.
    const double difference = std::fabs(dropFullTurns(double(m_turns) - other.m_turns));
    return difference <= GEOM2D_TOLERANCE || difference >= 1.0 - GEOM2D_TOLERANCE;
}

bool Angle::isBetween(Angle from, Angle to) const
{
    // The ends are tested first because isGreater and isLess are strict and know no tolerance.
    if (isEqual(from) || isEqual(to))
        return true;
    if (from.m_turns <= to.m_turns)
        return isGreater(from) && isLess(to);
    // The way crosses zero. From 0.9 to 0.1, the angle 0.95 passes the first test, 0.05 the second
    // and 0.5 neither.
    return (isGreater(from) && m_turns <= 1) || isLess(to);
}

} // namespace Geom2D
