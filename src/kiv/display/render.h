// Draws the stage through the host, the lowest depth first: matrix and colour, then a shape or a text. The
// buttons that it passes are noted for the pointer.
#pragma once

#include "kiv/display/object.h"

void KivRenderLevels(const KivDisplayList& levels);
