// Expands a shape's palette, in any of its formats, to 32-bit colours.
#pragma once

#include "qvgl/shape/shape.h"

#include <array>

using ShapePalette = std::array<std::uint32_t, 256>; // 0xAARRGGBB; 0 where the palette has no entry

// Expands the first palette from this attachment on. An a8 shape without one gives white with rising alpha.
ShapePalette SHAPE_expandPalette(const SHAPE& shape);
