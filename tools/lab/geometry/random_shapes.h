// Random shapes of every class for lab geometry, in a field that reaches 10 from the origin to each side.
#pragma once

#include "geom2d/shapes.h"
#include "system/random.h"

namespace Lab
{

inline constexpr float kFieldReach = 10;

class RandomShapes
{
public:
    explicit RandomShapes(std::uint32_t seed) { m_random.seed(seed); }

    float between(float least, float most);
    Geom2D::Point point();
    Geom2D::Angle angle();

    void draw(Geom2D::Line& line);
    void draw(Geom2D::Ray& ray);
    void draw(Geom2D::Segment& segment);
    void draw(Geom2D::HalfPlane& region);
    void draw(Geom2D::Circle& circle);
    void draw(Geom2D::RingSector& sector);
    void draw(Geom2D::Polygon& polygon); // always valid
    void draw(Geom2D::Square& square);

private:
    Geom2D::Vector vector(); // of any length

    Random32 m_random;
};

} // namespace Lab
