// The boundaries of the shapes in geom2d/, worked out a second time from what the shapes' getters say: lab
// geometry draws them, and compares the library with them.
#pragma once

#include "geom2d/shapes.h"

#include <complex>
#include <functional>
#include <optional>
#include <vector>

namespace Lab
{

using Place = std::complex<double>; // x and y

// Lines end this far from their point.
inline constexpr double kLineReach = 1000;

class BoundaryPiece
{
public:
    static BoundaryPiece straight(Place from, Place to) { return {from, to, 0, 0, 0}; }
    static BoundaryPiece arc(Place centre, double radius, double startTurns, double sweepTurns);

    double length() const;
    Place at(double distance) const; // that far along the piece
    double distanceTo(Place place) const;
    bool isArc() const { return m_radius > 0; }

private:
    BoundaryPiece(Place from, Place to, double radius, double start, double sweep)
        : m_from(from), m_to(to), m_radius(radius), m_start(start), m_sweep(sweep)
    {
    }

    Place m_from, m_to;                // the centre twice for an arc
    double m_radius, m_start, m_sweep; // angles in radians
};

struct Boundary
{
    std::vector<BoundaryPiece> pieces;
    std::vector<Place> corners; // where the pieces begin and end
    // How far from a corner the library may take a point beside the boundary for one on it.
    double cornerRoom = 0;
    std::function<bool(Place)> isInside; // for regions
    std::optional<Place> farInside;      // of a region without end

    double distanceTo(Place place) const;
};

Boundary boundaryOf(const Geom2D::Line& line);
Boundary boundaryOf(const Geom2D::Ray& ray);
Boundary boundaryOf(const Geom2D::Segment& segment);
Boundary boundaryOf(const Geom2D::HalfPlane& region);
Boundary boundaryOf(const Geom2D::Circle& circle);
Boundary boundaryOf(const Geom2D::RingSector& sector);
Boundary boundaryOf(const Geom2D::Polygon& polygon);
Boundary boundaryOf(const Geom2D::Square& square);

} // namespace Lab
