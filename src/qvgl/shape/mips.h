// The smaller levels of a shape, which a texture shows from afar. The results are new shapes; null where a
// level would have to be made in a format that cannot be made smaller (p4High, a8, a2r10g10b10, yuv, DXT).
#pragma once

#include "qvgl/shape/shape.h"

#include <array>

// The bits of each channel, for the formats whose pixels are averaged; all 0 for the others.
using ShapeChannels = std::array<std::uint32_t, 4>;
ShapeChannels SHAPE_getChannels(ShapeCode code);

// From the second level on. Where there is none it is made: colours are averaged; of numbers in a palette and
// of pixels with 24 bits every second one is taken.
OwnedShape SHAPE_halfSize(const SHAPE& shape);
// With so many levels below the top one, until the shorter side is 1 at most.
OwnedShape SHAPE_buildMips(const SHAPE& shape, int levels);
OwnedShape SHAPE_makeMips(const SHAPE& shape); // all of them

// Recomputes the mip levels that the shape has from its top level, in place. Each pixel is the mean of four,
// rounded down. p4 is averaged as if it held coverage, and p8 takes the top left pixel. Other formats without
// channels, and packed or swizzled shapes, stay as they are.
void SHAPE_updateMips(SHAPE& shape);
