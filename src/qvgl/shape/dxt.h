// DXT block compression, for convert.h. A block of 4 x 4 pixels stores two end colours and, for each pixel,
// one of four interpolations between them. In DXT3 and DXT5, 8 bytes of alpha precede each block.
#pragma once

#include "qvgl/shape/shape.h"

#include <array>

// Convert one mip level between DXT and unswizzled 32-bit pixels. The destination may be slightly larger.
void DXT_decodeLevel(SHAPE& destination, const SHAPE& source, int level);
void DXT_encodeLevel(SHAPE& destination, const SHAPE& source, int level, int quality); // DXT1 or DXT3

struct DxtColours
{
    std::uint16_t ends[2]; // r5g6b5; if the smaller is first, the fourth colour is transparent
    std::uint32_t places;  // a 2-bit index for each pixel, the top left one lowest
};
static_assert(sizeof(DxtColours) == 8);

// Returns the eight alpha values of a DXT5 block with these two end values.
std::array<std::uint8_t, 8> DXT_alphasBetween(int first, int second);
