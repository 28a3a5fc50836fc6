// Draws bitmap fonts on the device, in display pixels, with one texture per font and one draw call per text
// (several for a very long one). At whole coordinates, texels map exactly onto pixels.
#pragma once

#include "qvgl/font/font.h"

extern const FontHooks FONTRENDER_hooks; // for FONT_setHooks

// Sets the format for atlases that the device cannot use as they are. The default, none, follows the display.
void FONTRENDER_setTextureFormat(ShapeCode code);
// Returns the top level in that format, its height padded to a power of two, or null if memory runs out.
OwnedShape FONT_convertshapetype(const SHAPE& shape);
