// Draws bitmap fonts on the device: a texture for each font, and all glyphs of a text in one draw (a very
// long one in several), in pixels of the display. Text at whole coordinates is as sharp as its picture.
#pragma once

#include "qvgl/font/font.h"

extern const FontHooks FONTRENDER_hooks; // for FONT_setHooks

// What pictures become that the device does not take as they are. None, as at first: like the display.
void FONTRENDER_setTextureFormat(ShapeCode code);
// The top level in that format, with empty rows below it up to a power of two. Null when there is no room.
OwnedShape FONT_convertshapetype(const SHAPE& shape);
