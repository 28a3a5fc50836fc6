/*
 * Measures, moves and stores circles and sectors of rings. A sector runs counter-clockwise from
 * its start angle to its end angle; the constructor, rotate() and load() all set the two through
 * setAngles(). From them getSweep() derives the share of a full turn on which the area and the
 * centroid depend.
 */
#include "geom2d/round.h"

#include "system/angle.h"

namespace Geom2D
{

bool Circle::isEqual(const Circle& other) const
{
    return m_centre.isEqual(other.m_centre) && m_radius == other.m_radius;
}

float Circle::getArea() const
{
    return float(double(m_radius) * m_radius * kRadiansPerTurn / 2);
}

std::size_t Circle::save(std::span<std::byte> room) const
{
    return saveFloats(room, {m_centre.x, m_centre.y, m_radius});
}

std::size_t Circle::load(std::span<const std::byte> room)
{
    return loadFloats(room, {&m_centre.x, &m_centre.y, &m_radius});
}

RingSector::RingSector(Point centre, Angle start, Angle end, float innerRadius, float outerRadius)
    : m_centre(centre), m_innerRadius(innerRadius), m_outerRadius(outerRadius)
{
    setAngles(start, end);
}

void RingSector::setAngles(Angle start, Angle end)
{
    m_start = start.subtract({});
    m_end = end.subtract({});
}

double RingSector::getSweep() const
{
    // A sector may pass angle 0: from 0.75 to 0.25 turns gives -0.5, and one turn more makes 0.5.
    // Equal angles give 0, not a full turn.
    const double sweep = double(m_end.getTurns()) - m_start.getTurns();
    return sweep < 0 ? sweep + 1 : sweep;
}

Point RingSector::getCorner(Corner corner) const
{
    const bool isStart = corner == Corner::startInner || corner == Corner::startOuter;
    const bool isInner = corner == Corner::startInner || corner == Corner::endInner;
    return m_centre.sum(Point(isStart ? m_start : m_end, isInner ? m_innerRadius : m_outerRadius));
}

float RingSector::getArea() const
{
    const double squares = double(m_outerRadius) * m_outerRadius - double(m_innerRadius) * m_innerRadius;
    return float(getSweep() * squares * kRadiansPerTurn / 2);
}

Point RingSector::getCentroid() const
{
    // The centroid lies on the line that halves the angle: the wider the angle, the nearer to the centre.
    const double inner = m_innerRadius, outer = m_outerRadius, half = getSweep() / 2;
    const double halfRadians = half * kRadiansPerTurn;
    // The ratio tends to 1 as the sector narrows, so 1 replaces the division by 0.
    const double shortening = halfRadians > 0 ? MATH_sin(float(half)) / halfRadians : 1;
    const double sum = inner + outer;
    // The difference of the radii is already cancelled from this quotient, so equal radii do not
    // divide by 0. Half a disc of radius 3 gives 9 / 3 * 0.637 * 2 / 3, about 1.27.
    const double distance = sum > 0 ? (sum * sum - inner * outer) / sum * shortening * 2 / 3 : 0;
    return m_centre.sum(Point(m_start.add({float(half), ANGLE_TURNS}), float(distance)));
}

void RingSector::rotate(Point centre, Angle angle)
{
    m_centre.rotate(centre, angle);
    setAngles(m_start.add(angle), m_end.add(angle));
}

std::size_t RingSector::save(std::span<std::byte> room) const
{
    return saveFloats(
        room, {m_centre.x, m_centre.y, m_start.getTurns(), m_end.getTurns(), m_innerRadius, m_outerRadius});
}

std::size_t RingSector::load(std::span<const std::byte> room)
{
    // These have no value until loadFloats() succeeds, so they are read only if the size is above
    // 0.
    float start, end;
    const std::size_t size =
        loadFloats(room, {&m_centre.x, &m_centre.y, &start, &end, &m_innerRadius, &m_outerRadius});
    if (size > 0)
        setAngles({start, ANGLE_TURNS}, {end, ANGLE_TURNS});
    return size;
}

} // namespace Geom2D
