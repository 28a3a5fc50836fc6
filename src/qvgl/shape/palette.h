// The colours that the numbers in a shape's pixels stand for, whatever form its palette has.
#pragma once

#include "qvgl/shape/shape.h"

#include <array>

using ShapePalette = std::array<std::uint32_t, 256>; // 0xAARRGGBB; 0 where the palette has no entry

// Of the first palette from this attachment on. A shape of alpha alone that has none is white.
ShapePalette SHAPE_expandPalette(const SHAPE& shape);
