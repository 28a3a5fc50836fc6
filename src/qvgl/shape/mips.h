// Generates mip levels. The functions that return a new shape return null if they would have to generate a
// level in p4High, a8, a2r10g10b10, yuv or DXT.
#pragma once

#include "qvgl/shape/shape.h"

#include <array>

// The bit mask of each channel. All are 0 for a format whose pixels cannot be averaged.
using ShapeChannels = std::array<std::uint32_t, 4>;
ShapeChannels SHAPE_getChannels(ShapeCode code);

// Returns the shape without its top level. If it has no mips, the half-size level is generated: by a box
// filter, or from every second pixel in paletted and 24-bit formats.
OwnedShape SHAPE_halfSize(const SHAPE& shape);
// Returns a copy with this many levels below the top one, or fewer if the shorter side reaches 1 first.
OwnedShape SHAPE_buildMips(const SHAPE& shape, int levels);
OwnedShape SHAPE_makeMips(const SHAPE& shape); // with all levels

// Recomputes the mip levels that the shape has from its top level, in place. Each pixel is the mean of four,
// rounded down. p4 is averaged as if it held coverage, and p8 takes the top left pixel. Other formats without
// channels, and packed or swizzled shapes, stay as they are.
void SHAPE_updateMips(SHAPE& shape);
