#include "lab/geometry/random_shapes.h"

#include "system/power.h"

namespace Lab
{

float RandomShapes::between(float least, float most)
{
    return least + (most - least) * (float(m_random.next() >> 8) / float(1 << 24));
}

Geom2D::Point RandomShapes::point()
{
    const float x = between(-kFieldReach, kFieldReach);
    return {x, between(-kFieldReach, kFieldReach)};
}

Geom2D::Angle RandomShapes::angle()
{
    return {between(0, 1), Geom2D::ANGLE_TURNS};
}

Geom2D::Vector RandomShapes::vector()
{
    Geom2D::Vector vector(angle());
    vector.setLength(MATH_exp(between(-7, 7)));
    return vector;
}

void RandomShapes::draw(Geom2D::Line& line)
{
    line = {point(), vector()};
}

void RandomShapes::draw(Geom2D::Ray& ray)
{
    ray = {point(), vector()};
}

void RandomShapes::draw(Geom2D::Segment& segment)
{
    segment = {point(), vector(), between(2, 15)};
}

void RandomShapes::draw(Geom2D::HalfPlane& region)
{
    region = {point(), vector(), point()};
}

void RandomShapes::draw(Geom2D::Circle& circle)
{
    circle = {point(), between(1, 8)};
}

void RandomShapes::draw(Geom2D::RingSector& sector)
{
    const float inner = between(0, 1) < 0.3f ? 0 : between(1, 6);
    const Geom2D::Angle start = angle(), sweep(between(0.05f, 0.95f), Geom2D::ANGLE_TURNS);
    sector = {point(), start, start.add(sweep), inner, inner + between(1, 5)};
}

void RandomShapes::draw(Geom2D::Polygon& polygon)
{
    // Sides between rays from one centre, in order, never cross. Each ray keeps to its own part of the turn.
    const Geom2D::Point centre = point();
    const int vertices = int(between(3, 10.99f));
    const float sense = between(0, 1) < 0.5f ? -1 : 1;
    polygon = {};
    for (int i = 0; i < vertices; i++)
    {
        const float turns = sense * (float(i) + between(0.1f, 0.5f)) / float(vertices);
        polygon.appendVertex(centre.sum({{turns, Geom2D::ANGLE_TURNS}, between(1.5f, 8)}));
    }
}

void RandomShapes::draw(Geom2D::Square& square)
{
    square = {point(), between(0.5f, 5), angle()};
    // Half of them get their corners counter-clockwise: saved and loaded.
    std::array<std::byte, 16> record;
    if (between(0, 1) < 0.5f && square.save(record) > 0)
        square.load(record);
}

} // namespace Lab
