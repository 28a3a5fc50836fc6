// Drawing without the graphics device: one shape is the target, and others are copied into it at any size.
// Every pixel is copied as it is; nothing shows through.
#pragma once

#include "qvgl/shape/shape.h"

struct DrawTarget
{
    SHAPE* shape = nullptr;                                       // not owned; null while nothing is drawn
    int clipLeft = 0, clipTop = 0, clipRight = 0, clipBottom = 0; // the last two lie outside
};

void FONT_setTarget(SHAPE* shape); // all of it
void FONT_clearTarget();
// Around work that may draw.
DrawTarget FONT_saveTarget();
void FONT_restoreTarget(const DrawTarget& saved);

// The top level, in the target's format. A size below 0 mirrors it within the same rectangle. Nothing is
// drawn into packed or DXT shapes.
void SHAPE_blitScaled(const SHAPE& shape, int x, int y, int width, int height);
void SHAPE_blit(const SHAPE& shape, int width, int height); // at the shape's own position
