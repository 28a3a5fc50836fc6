/*
 * Converts pixels between plain rows and Morton-ordered tiles. Both directions run through
 * reorder, which visits the pixels row by row and takes each one's place in the tiles from
 * SHAPE_swizzleBitOffset. The public functions first unpack the shape and always write into a
 * separate copy, because reorder can't work in place.
 */
#include "qvgl/shape/swizzle.h"

#include "qvgl/shape/attachments.h"
#include "system/memory.h"

// Inserts a zero bit above each of the lowest 16 bits, so that the bits of x and y can be interleaved.
static std::size_t spread(int number)
{
    auto bits = std::uint32_t(number);
    // Each step halves the groups of bits and moves them apart. For 11 (binary 1011) the steps
    // give 0x0B, 0x0B, 0x23 and 0x45, so bits 0, 1 and 3 end up at 0, 2 and 6.
    bits = (bits | bits << 8) & 0x00FF00FF;
    bits = (bits | bits << 4) & 0x0F0F0F0F;
    bits = (bits | bits << 2) & 0x33333333;
    return (bits | bits << 1) & 0x55555555;
}

static void reorder(SHAPE& destination, const SHAPE& source, bool intoTiles)
{
    const std::byte* from = SHAPE_getPixels(source);
    std::byte* to = SHAPE_getPixels(destination);
    // Without tiles both orders are the same, so all levels are copied at once.
    if (!SHAPE_hasTiles(source))
        return MEM_copy(to, from, SHAPE_getPixelDataSize(source));
    const int bits = SHAPE_getStorageBits(source.code);
    const auto bytes = std::size_t(bits / 8);
    for (int level = 0; level <= int(source.mips); ++level)
    {
        const ShapeLevel at = SHAPE_getLevel(source, level);
        std::size_t inRows = at.offset;
        for (int y = 0; y < at.height; ++y)
            for (int x = 0; x < at.width; ++x, inRows += bytes)
            {
                const std::size_t inTiles = at.offset + SHAPE_swizzleBitOffset(at, x, y, bits) / 8;
                std::memcpy(to + (intoTiles ? inTiles : inRows), from + (intoTiles ? inRows : inTiles),
                            bytes);
            }
    }
}

bool SHAPE_hasTiles(const SHAPE& shape)
{
    const int bits = SHAPE_getStorageBits(shape.code);
    // Storage bits count a1r5g5b5 as 16, so it can have tiles. A side of 0 is no power of two.
    return (bits == 8 || bits == 16 || bits == 32) && !SHAPE_isDxt(shape.code) &&
           std::has_single_bit(unsigned(shape.width)) && std::has_single_bit(unsigned(shape.height));
}

std::size_t SHAPE_swizzleBitOffset(const ShapeLevel& level, int x, int y, int bits)
{
    const int side = std::min(level.width, level.height), inside = side - 1;
    // Only the longer side has bits above the tile, so x | y finds the tile in a row or a column.
    // In a 16 x 4 level at 16 bits, the pixel (6, 3) lies in the tile that starts at 16, at place
    // 14 within it: 30 pixels or 480 bits.
    const auto tileStart = std::size_t((x | y) & ~inside) * std::size_t(side);
    return (tileStart + (spread(x & inside) | spread(y & inside) << 1)) * std::size_t(bits);
}

bool SHAPE_swizzleInto(SHAPE& destination, const SHAPE& source)
{
    reorder(destination, source, true);
    // With the flag `swizzled`, two palette formats take up more space, which this shape wasn't allocated
    // with. So the flag is only set on shapes that are no palettes.
    destination.swizzled = !SHAPE_isDxt(source.code) && !SHAPE_isPaletteCode(source.code);
    return SHAPE_hasTiles(source);
}

OwnedShape SHAPE_swizzle(const SHAPE& shape)
{
    // A shape that is already swizzled is brought into rows first, so it isn't swizzled twice.
    const LinearShape linear(shape);
    OwnedShape copy = linear ? SHAPE_clone(*linear) : nullptr;
    if (copy)
        SHAPE_swizzleInto(*copy, *linear);
    return copy;
}

OwnedShape SHAPE_unswizzle(const SHAPE& shape)
{
    OwnedShape plain = SHAPE_unpackBlock(shape);
    if (!plain || !plain->swizzled)
        return plain;
    OwnedShape copy = SHAPE_clone(*plain);
    if (copy)
    {
        reorder(*copy, *plain, false);
        copy->swizzled = false;
    }
    return copy;
}
