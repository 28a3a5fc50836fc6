/*
 * Reads the entries of a shape's palette as raw pixels and widens each to a 32-bit colour
 * according to the palette's own format. Slots past the palette's end stay 0.
 */
#include "qvgl/shape/palette.h"

#include "qvgl/shape/attachments.h"
#include "qvgl/shape/pixels.h"

static std::uint32_t colourOf(ShapeCode code, std::uint32_t entry, int index)
{
    using namespace Pixel;
    const Word keyed = index == 255 ? 0 : 255; // palettes without alpha leave out their last colour
    // Rounds to the nearest value: 32 becomes 8192 / 63 = 130, and 63 becomes 255.
    const auto scaled = [&](int from) { return ((entry >> from & 63) * 255 + 32) / 63; };
    switch (code)
    {
    case ShapeCode::palette8888:
        return entry;
    case ShapeCode::palette888:
        // Red is in the lowest byte of the entry, the reverse of the result.
        return of(keyed, entry & 255, entry >> 8 & 255, entry >> 16);
    case ShapeCode::palette666:
        return of(keyed, scaled(0), scaled(8), scaled(16));
    case ShapeCode::palette565:
        return from565(entry);
    case ShapeCode::palette1555:
        return from1555(entry);
    case ShapeCode::palette8565:
        // from565 makes the colour opaque, so to888 strips that alpha and the entry's own top byte
        // takes its place.
        return (entry & kOpaque) | to888(from565(entry));
    case ShapeCode::palette8555:
        return (entry & kOpaque) | to888(from1555(entry));
    default:
        return 0;
    }
}

ShapePalette SHAPE_expandPalette(const SHAPE& shape)
{
    ShapePalette colours = {};
    if (const SHAPE* palette = SHAPE_findPalette(shape))
        for (int i = 0; i < std::min<int>(palette->width, colours.size()); ++i)
            colours[i] = colourOf(palette->code, SHAPE_getPixel(*palette, i, 0, 0), i);
    else if (shape.code == ShapeCode::a8)
        for (std::uint32_t i = 0; i < colours.size(); ++i)
            colours[i] = Pixel::of(i, 255, 255, 255);
    return colours;
}
