// Text written into a shape, which then becomes a texture: names and numbers on shirts, banners in the
// stands. Hooks bring the letters from the menus' font renderer and the smaller levels from the scene.
#pragma once

#include "qvgl/shape/shape.h"

#include <string_view>

struct ShapeText
{
    std::u16string_view text;
    int font = 0;  // the renderer's number for it
    int size = 16; // pixels, 3 to 120; any other is 3
    std::uint32_t colour = 0xFFFFFF;
    std::uint32_t options = 0;                   // handed to the renderer
    int x = -1, y = -1;                          // both -1: in the middle, and then the rest counts:
    bool shrink = false;                         // until it fits, or down to size 2
    int widthAllowance = 0, heightAllowance = 0; // by how much it may be larger than the shape
};

// In place of all that the shape held, in its smaller levels too. Shapes of 4 or 8 bits get how much of each
// pixel is covered, all others the colour.
void SHAPE_drawText(SHAPE& shape, const ShapeText& text);

struct ShapeTextSize
{
    int width, height;
};
struct ShapeTextHooks
{
    // Into a shape of 8 bits, at the text's x and y, as far as there is room. Says how large all of it is.
    ShapeTextSize (*renderText)(SHAPE& coverage, const ShapeText& text);
    // Each level from the one above; nothing in a format that it cannot average. p8 comes as a8.
    void (*generateMips)(SHAPE& shape);
};
// At first: the match's built-in font, stretched to the size, and plain averages.
extern ShapeTextHooks gShapeTextHooks;
