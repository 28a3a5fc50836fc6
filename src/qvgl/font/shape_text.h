// Renders text into a shape for use as a texture: names and numbers on shirts, banners in the stands. Hooks
// supply the glyph rendering and the mip generation.
#pragma once

#include "qvgl/shape/shape.h"

#include <string_view>

struct ShapeText
{
    std::u16string_view text;
    int font = 0;  // the font renderer's handle
    int size = 16; // pixels, 3 to 120; any other value means 3
    std::uint32_t colour = 0xFFFFFF;
    std::uint32_t options = 0;                   // handed to the renderer
    int x = -1, y = -1;                          // both -1 centres the text and enables the fields below
    bool shrink = false;                         // reduces the size until the text fits, down to 2
    int widthAllowance = 0, heightAllowance = 0; // pixels by which the text may exceed the shape
};

// Replaces the shape's contents, mip levels included. Shapes of 4 or 8 bits per pixel receive the coverage,
// all others the colour.
void SHAPE_drawText(SHAPE& shape, const ShapeText& text);

struct ShapeTextSize
{
    int width, height;
};
struct ShapeTextHooks
{
    // Renders coverage into an 8-bit shape at the text's x and y, clipped. Returns the unclipped size.
    ShapeTextSize (*renderText)(SHAPE& coverage, const ShapeText& text);
    // Fills the mip levels, if the format can be averaged. A p8 shape is passed as a8.
    void (*generateMips)(SHAPE& shape);
};
// By default: the built-in match font, scaled to the size, and a box filter.
extern ShapeTextHooks gShapeTextHooks;
