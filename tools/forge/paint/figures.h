// The shapes of the paint language, as outlines in the drawing's own units.
#pragma once

#include "forge/paint/canvas.h"
#include "forge/paint/statement.h"

namespace Forge
{

CanvasPoint readPoint(PaintArguments& arguments);
// Reads points for as long as numbers follow.
Outline readPoints(PaintArguments& arguments, std::size_t atLeast);
Outline rectangleOutline(CanvasPoint corner, double width, double height);

// Reads the arguments of the shape with this name, up to its paint. Throws if there is no such shape.
Outline readFigure(std::string_view name, PaintArguments& arguments);

// Returns a smooth curve through the points. A point that is given twice is a sharp corner.
Outline smoothCurve(const Outline& points, bool closed);

} // namespace Forge
