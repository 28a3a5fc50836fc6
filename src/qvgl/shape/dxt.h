// DXT keeps 4 x 4 pixels as two colours and, for each pixel, one of four places on the line between them;
// DXT3 and DXT5 have 8 bytes of alpha before that. convert.h makes whole shapes with these.
#pragma once

#include "qvgl/shape/shape.h"

#include <array>

// One level, between a DXT shape and one of 32 bits in plain rows. The destination may be a little larger.
void DXT_decodeLevel(SHAPE& destination, const SHAPE& source, int level);
void DXT_encodeLevel(SHAPE& destination, const SHAPE& source, int level, int quality); // DXT1 or DXT3

struct DxtColours
{
    std::uint16_t ends[2]; // r5g6b5. With the smaller one first there are three colours and a clear one
    std::uint32_t places;  // 2 bits a pixel, the upper left one lowest
};
static_assert(sizeof(DxtColours) == 8);

// The eight values of alpha that a DXT5 block with these two ends can choose from.
std::array<std::uint8_t, 8> DXT_alphasBetween(int first, int second);
