/*
 * Draws text into a temporary 8-bit shape of the target's width and height, then moves the result
 * into the target's own format and rebuilds its mip levels. The work shape's pixels are coverage,
 * and its palette turns them into the text colour when the target is converted. Both shapes are
 * cleared before anything is drawn.
 */
#include "qvgl/font/shape_text.h"

#include "qvgl/shape/attachments.h"
#include "qvgl/shape/convert.h"
#include "qvgl/shape/pixels.h"
#include "system/memory.h"

namespace
{

// Two more formats of 4 bits, which cannot be converted.
constexpr auto kLowFirst = ShapeCode(0x01), kHighFirst = ShapeCode(0x18);

void SHAPE_fillForText(SHAPE& shape)
{
    MEM_clear(SHAPE_getPixels(shape), SHAPE_getLevel(shape, 0).size);
}

// Even low coverage is drawn clearly, so that thin letters remain visible from a distance.
void SHAPE_setTextPalette(SHAPE& work, std::uint32_t colour)
{
    SHAPE& palette = *SHAPE_findPalette(work);
    // Entry 0 is fully transparent. Coverage 1 gets alpha 129, and from 127 on alpha is 255.
    for (std::uint32_t i = 0; i < 256; ++i)
        SHAPE_setPixel(palette, int(i), 0, 0, i ? std::min(128 + i, 255u) << 24 | Pixel::to888(colour) : 0);
}

void SHAPE_drawTextFitted(SHAPE& work, ShapeText text)
{
    for (text.x = text.y = 0;; --text.size)
    {
        // This pass at the origin only measures, so its pixels are cleared before the next pass.
        const ShapeTextSize size = gShapeTextHooks.renderText(work, text);
        SHAPE_fillForText(work);
        // The comparison is strict: without an allowance, a shape 64 pixels wide takes text of at
        // most 63.
        const bool fits =
            size.width < work.width + text.widthAllowance && size.height < work.height + text.heightAllowance;
        if (fits || text.size < 3 || !text.shrink)
        {
            // Oversized text gets a negative position and loses both edges equally: (64 - 70) / 2
            // is -3.
            text.x = (work.width - size.width) / 2;
            text.y = (work.height - size.height) / 2;
            gShapeTextHooks.renderText(work, text);
            return;
        }
    }
}

// The upper half of each byte.
void keepNibbles(SHAPE& shape, const SHAPE& work)
{
    // With 0, even columns go to the low half of a byte; with 1, to the high half. The halves are
    // combined by OR, so the target must start out cleared.
    const int exchange = shape.code == kHighFirst || shape.code == ShapeCode::p4High;
    for (int y = 0; y < shape.height; ++y)
    {
        const std::byte* from = SHAPE_getPixelAddress(work, 0, y, 0);
        std::byte* to = SHAPE_getPixelAddress(shape, 0, y, 0);
        for (int x = 0; x < shape.width; ++x)
            to[x / 2] |= from[x] >> 4 << 4 * (x % 2 ^ exchange);
    }
}

void moveCoverage(SHAPE& shape, const SHAPE& work)
{
    using enum ShapeCode;
    if (shape.code == kLowFirst || shape.code == kHighFirst || shape.code == p4 || shape.code == p4High)
        return keepNibbles(shape, work);
    // The copy has to match the target's pixel order, since its bytes are taken over as they are.
    // If the conversion fails, the shape stays blank.
    const auto swizzle = shape.swizzled ? ShapeSwizzle::always : ShapeSwizzle::never;
    if (const OwnedShape converted = SHAPE_converttype(&work, shape.code, swizzle, ShapeMips::none))
        MEM_copy(SHAPE_getPixels(shape), SHAPE_getPixels(*converted), SHAPE_getLevel(shape, 0).size);
}

void rebuildMips(SHAPE& shape)
{
    const ShapeCode code = shape.code;
    // Coverage can be averaged, unlike other numbers in a palette.
    if (code == ShapeCode::p8)
        shape.code = ShapeCode::a8;
    gShapeTextHooks.generateMips(shape);
    shape.code = code;
}

} // namespace

void SHAPE_drawText(SHAPE& shape, const ShapeText& asked)
{
    constexpr int kSmallest = 3, kLargest = 120;
    ShapeText text = asked;
    if (text.size < kSmallest || text.size > kLargest)
        text.size = kSmallest;
    const OwnedShape work =
        SHAPE_create({.width = shape.width, .height = shape.height, .type = 8, .paletteBits = 32}, kMemTop);
    // Returning before the first clear leaves the target's contents as they were.
    if (!work || shape.packed)
        return;
    SHAPE_fillForText(shape);
    SHAPE_fillForText(*work);
    SHAPE_setTextPalette(*work, text.colour);
    if (text.x == -1 && text.y == -1)
        SHAPE_drawTextFitted(*work, text);
    else
        gShapeTextHooks.renderText(*work, text);
    moveCoverage(shape, *work);
    rebuildMips(shape);
}
