// The classes of shapes, for code of lab geometry that goes through all of them.
#pragma once

#include "geom2d/shapes.h"

#include <string>
#include <tuple>

namespace Lab
{

using ShapeClasses = std::tuple<Geom2D::Square, Geom2D::RingSector, Geom2D::Polygon, Geom2D::Circle,
                                Geom2D::HalfPlane, Geom2D::Ray, Geom2D::Segment, Geom2D::Line>;
inline constexpr std::size_t kShapeClasses = std::tuple_size_v<ShapeClasses>;
inline constexpr const char* kShapeNames[kShapeClasses] = {"square",     "ring sector", "polygon", "circle",
                                                           "half-plane", "ray",         "segment", "line"};

template<std::size_t kNumber>
using ShapeClass = std::tuple_element_t<kNumber, ShapeClasses>;

// Calls function.operator()<number>() for each class.
template<class Function>
void forEachShapeClass(const Function& function)
{
    [&]<std::size_t... kNumbers>(std::index_sequence<kNumbers...>)
    {
        (function.template operator()<kNumbers>(), ...);
    }
    (std::make_index_sequence<kShapeClasses>());
}

} // namespace Lab
