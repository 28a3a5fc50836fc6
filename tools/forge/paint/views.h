// Paints that show something in depth: a ball, and a pitch up to the horizon.
#pragma once

#include "forge/paint/canvas.h"

namespace Forge
{

// A football, lit from the upper left. The angles are degrees: how far it has rolled towards the viewer, and
// turned about its own axis.
Paint ballPaint(CanvasPoint centre, double radius, double rolled, double turned);

// Mown grass, in bands from left to right, below a horizon. `height` is how far below the horizon the ground
// is at a distance of one, and `travelled` how far the viewer has moved on; both in the drawing's units.
Paint turfPaint(CanvasPoint vanishingPoint, double height, double travelled);

} // namespace Forge
