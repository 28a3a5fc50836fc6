// Polygons and squares.
#pragma once

#include "geom2d/linear.h"

#include <memory>

namespace Geom2D
{

// A polygon with up to ten corners, here called vertices. It is valid if it has three or more and its sides
// meet only in them. An invalid one has no area, meets nothing and contains nothing.
class Polygon final : public Area, public Pool<Polygon, 10>
{
public:
    static constexpr std::size_t kMostVertices = 10;

    Polygon() = default;
    // Vertices beyond the tenth are left out.
    explicit Polygon(std::span<const Point> vertices);
    // The vertices are where the boundary of each half-plane meets that of the next, and the last the first.
    explicit Polygon(std::span<const HalfPlane> sides);
    // Returns a polygon from the pool whose first vertex lies at this angle as seen from the centre, or null
    // if the pool is full or there are too many vertices.
    static std::unique_ptr<Polygon> makeRegular(Point centre, float radius, std::size_t vertices,
                                                Angle angle);

    std::span<const Point> getVertices() const { return {m_vertices.data(), m_count}; }
    std::size_t getVertexCount() const { return m_count; }
    // These change nothing and return false if the polygon is full or has no such vertex.
    bool appendVertex(Point vertex) { return insertVertex(m_count, vertex); }
    bool insertVertex(std::size_t index, Point vertex); // before the one that has this index now
    bool removeVertex(std::size_t index);
    bool setVertex(std::size_t index, Point vertex);

    bool isEqual(const Polygon& other) const; // the same vertices in the same order, within the tolerance
    bool isValid() const;
    // Returns by how much the boundary turns at a vertex, counter-clockwise; 0 if there is no such vertex.
    Angle getTurnAngle(std::size_t index) const;
    bool isConvex() const; // for vertices in counter-clockwise order

    bool contains(ShapeRef other) const override { return containsPair(*this, other); }
    float getArea() const override;
    Point getCentroid() const override; // the first vertex if there is no area

    void translate(float byX, float byY) override;
    void rotate(Point centre, Angle angle) override;
    std::size_t save(std::span<std::byte> room) const override;
    std::size_t load(std::span<const std::byte> room) override;

private:
    unsigned meet(ShapeRef other, Points points) const override { return meetPair(*this, other, points); }
    bool checkSides() const;

    std::array<Point, kMostVertices> m_vertices;
    std::size_t m_count = 0;
    // The result of the last check, and whether the vertices have changed since.
    mutable bool m_valid = false, m_changed = true;
};

class Square final : public Area, public Pool<Square, 20>
{
public:
    Square() = default; // from (0, 0) to (1, 1)
    Square(Point centre, float halfSide, Angle angle);

    std::span<const Point, 4> getCorners() const { return m_corners; } // in the order of the boundary

    bool contains(ShapeRef other) const override { return containsPair(*this, other); }
    float getArea() const override;
    Point getCentroid() const override;

    void translate(float byX, float byY) override;
    void rotate(Point centre, Angle angle) override;
    // The record holds two neighbouring corners, between which the square lies on the left. A square whose
    // corners run clockwise loads back with the opposite order.
    std::size_t save(std::span<std::byte> room) const override;
    std::size_t load(std::span<const std::byte> room) override;

private:
    unsigned meet(ShapeRef other, Points points) const override { return meetPair(*this, other, points); }

    std::array<Point, 4> m_corners{Point(0, 0), Point(1, 0), Point(1, 1), Point(0, 1)};
};

} // namespace Geom2D
