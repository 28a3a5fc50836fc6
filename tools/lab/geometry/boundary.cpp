#include "lab/geometry/boundary.h"

#include <numbers>

namespace Lab
{

static constexpr double kTurn = 2 * std::numbers::pi;

static Place placeOf(Geom2D::Point point)
{
    return {point.x, point.y};
}

static Place directionOf(const Geom2D::Direction& direction)
{
    const Place along(direction.dx, direction.dy);
    return along / std::abs(along);
}

// Positive if b lies counter-clockwise of a.
static double cross(Place a, Place b)
{
    return (std::conj(a) * b).imag();
}

BoundaryPiece BoundaryPiece::arc(Place centre, double radius, double startTurns, double sweepTurns)
{
    return {centre, centre, radius, startTurns * kTurn, sweepTurns * kTurn};
}

double BoundaryPiece::length() const
{
    return isArc() ? m_radius * m_sweep : std::abs(m_to - m_from);
}

Place BoundaryPiece::at(double distance) const
{
    if (isArc())
        return m_from + std::polar(m_radius, m_start + distance / m_radius);
    return m_from + (m_to - m_from) * (distance / length());
}

double BoundaryPiece::distanceTo(Place place) const
{
    if (!isArc())
    {
        const Place way = m_to - m_from;
        const double share = (std::conj(way) * (place - m_from)).real() / std::norm(way);
        return std::abs(place - m_from - way * std::clamp(share, 0.0, 1.0));
    }
    const double angle = std::remainder(std::arg(place - m_from) - m_start - m_sweep / 2, kTurn);
    if (std::fabs(angle) <= m_sweep / 2)
        return std::fabs(std::abs(place - m_from) - m_radius);
    return std::min(std::abs(place - at(0)), std::abs(place - at(length())));
}

double Boundary::distanceTo(Place place) const
{
    double least = std::numeric_limits<double>::max();
    for (const BoundaryPiece& piece : pieces)
        least = std::min(least, piece.distanceTo(place));
    return least;
}

Boundary boundaryOf(const Geom2D::Line& line)
{
    const Place point = placeOf(line.getPoint()), reach = directionOf(line) * kLineReach;
    return {{BoundaryPiece::straight(point - reach, point + reach)}};
}

Boundary boundaryOf(const Geom2D::Ray& ray)
{
    const Place origin = placeOf(ray.getOrigin());
    return {{BoundaryPiece::straight(origin, origin + directionOf(ray) * kLineReach)}, {origin}};
}

Boundary boundaryOf(const Geom2D::Segment& segment)
{
    const Place start = placeOf(segment.getStart()), end = placeOf(segment.getEnd());
    return {{BoundaryPiece::straight(start, end)}, {start, end}};
}

Boundary boundaryOf(const Geom2D::HalfPlane& region)
{
    Boundary boundary = boundaryOf(static_cast<const Geom2D::Line&>(region));
    const Place point = placeOf(region.getPoint()), along = directionOf(region);
    boundary.isInside = [=](Place place) { return cross(along, place - point) < 0; };
    boundary.farInside = point + along * Place(0, -kLineReach);
    return boundary;
}

Boundary boundaryOf(const Geom2D::Circle& circle)
{
    const Place centre = placeOf(circle.getCentre());
    const double radius = circle.getRadius();
    return {{BoundaryPiece::arc(centre, radius, 0, 1)}, {centre + radius}, 0, [=](Place place) {
                return std::abs(place - centre) < radius;
            }};
}

Boundary boundaryOf(const Geom2D::RingSector& sector)
{
    const Place centre = placeOf(sector.getCentre());
    const double inner = sector.getInnerRadius(), outer = sector.getOuterRadius(),
                 start = sector.getStart().getTurns(), end = sector.getEnd().getTurns(),
                 sweep = end < start ? end + 1 - start : end - start;
    const Place startEdge = std::polar(1.0, start * kTurn), endEdge = std::polar(1.0, end * kTurn);
    Boundary boundary;
    for (const Place edge : {startEdge, endEdge})
    {
        boundary.pieces.push_back(BoundaryPiece::straight(centre + edge * inner, centre + edge * outer));
        boundary.corners.insert(boundary.corners.end(), {centre + edge * inner, centre + edge * outer});
    }
    for (const double radius : {inner, outer})
        if (radius > 0)
            boundary.pieces.push_back(BoundaryPiece::arc(centre, radius, start, sweep));
    boundary.cornerRoom = outer * kTurn * GEOM2D_TOLERANCE; // the tolerance of angles
    boundary.isInside = [=](Place place)
    {
        const double distance = std::abs(place - centre), turns = std::arg(place - centre) / kTurn - start;
        return inner < distance && distance < outer && turns - std::floor(turns) < sweep;
    };
    return boundary;
}

static Boundary boundaryOf(std::span<const Geom2D::Point> corners)
{
    Boundary boundary;
    for (const Geom2D::Point& corner : corners)
        boundary.corners.push_back(placeOf(corner));
    for (std::size_t i = 0; i < corners.size(); i++)
        boundary.pieces.push_back(
            BoundaryPiece::straight(boundary.corners[i], boundary.corners[(i + 1) % corners.size()]));
    // The angles under which a place sees the sides add up to a full turn, or to none.
    boundary.isInside = [corners = boundary.corners](Place place)
    {
        double sum = 0;
        for (std::size_t i = 0; i < corners.size(); i++)
            sum += std::arg((corners[(i + 1) % corners.size()] - place) / (corners[i] - place));
        return std::fabs(sum) > kTurn / 2;
    };
    return boundary;
}

Boundary boundaryOf(const Geom2D::Polygon& polygon)
{
    return boundaryOf(polygon.getVertices());
}

Boundary boundaryOf(const Geom2D::Square& square)
{
    return boundaryOf(std::span<const Geom2D::Point>(square.getCorners()));
}

} // namespace Lab
