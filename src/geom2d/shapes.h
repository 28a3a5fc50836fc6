// Points, directions and shapes in a plane: lines, rays, segments, half-planes, circles, ring sectors,
// polygons and squares, which can be moved, saved, intersected and tested for what they contain.
//
//     const Geom2D::Circle circle({0, 0}, 1);
//     const Geom2D::Segment segment({-2, 0}, {2, 0});
//     std::array<Geom2D::Point, 2> points;
//     circle.intersect(segment, points);                       // 2: (-1, 0) and (1, 0)
//     auto ball = GEOM2D_create<Geom2D::Circle>(circle);       // from the pool; null if it is full
//
// Everything is counter-clockwise with x to the right and y up. The functions below offer the classes'
// operations to code that prefers calls over members.
#pragma once

#include "geom2d/polygon.h"
#include "geom2d/round.h"

#include <memory>

// Takes an object from the pool of its class, or gives null if the pool is full. Whatever an operation
// returns can be passed on: GEOM2D_create<Geom2D::Point>(area.getCentroid()).
template<class Object, class... Arguments>
std::unique_ptr<Object> GEOM2D_create(const Arguments&... arguments)
{
    return std::unique_ptr<Object>(new Object(arguments...));
}

inline unsigned GEOM2D_intersect(const Geom2D::Shape& shape, Geom2D::ShapeRef other,
                                 std::span<Geom2D::Point> points = {})
{
    return shape.intersect(other, points);
}
inline bool GEOM2D_contains(const Geom2D::Region& region, Geom2D::ShapeRef other)
{
    return region.contains(other);
}
inline float GEOM2D_getArea(const Geom2D::Area& area)
{
    return area.getArea();
}
inline void GEOM2D_translate(Geom2D::Transformable& object, float dx, float dy)
{
    object.translate(dx, dy);
}
inline void GEOM2D_rotate(Geom2D::Transformable& object, Geom2D::Point centre, Geom2D::Angle angle)
{
    object.rotate(centre, angle);
}
inline float GEOM2D_dot(const Geom2D::Direction& a, const Geom2D::Direction& b)
{
    return a.dot(b);
}
inline float GEOM2D_dotMirrored(const Geom2D::Direction& a, const Geom2D::Direction& b)
{
    return a.dotMirrored(b);
}
inline bool GEOM2D_isParallel(const Geom2D::Direction& a, const Geom2D::Direction& b)
{
    return a.isParallel(b);
}
inline void GEOM2D_normalise(Geom2D::Vector& vector)
{
    vector.normalise();
}
