// Copies shapes into a target shape on the processor, with scaling but without blending.
#pragma once

#include "qvgl/shape/shape.h"

struct DrawTarget
{
    SHAPE* shape = nullptr;                                       // not owned; null while nothing is drawn
    int clipLeft = 0, clipTop = 0, clipRight = 0, clipBottom = 0; // right and bottom are exclusive
};

void FONT_setTarget(SHAPE* shape); // clips to the whole shape
void FONT_clearTarget();
// Use these around a call that may change the target.
DrawTarget FONT_saveTarget();
void FONT_restoreTarget(const DrawTarget& saved);

// Copies the shape's top level, converted to the target's format. A negative size mirrors it within the same
// rectangle. Does nothing if the target is packed or DXT.
void SHAPE_blitScaled(const SHAPE& shape, int x, int y, int width, int height);
void SHAPE_blit(const SHAPE& shape, int width, int height); // at the shape's own position
