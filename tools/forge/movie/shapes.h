// The elements that are drawn from triangles: box, ellipse, polygon, curve and picture. Nothing smooths them
// when they are drawn, so every edge gets a fringe that fades out over one pixel.
#pragma once

#include "forge/movie/elements.h"

namespace Forge::Movie
{

bool isShapeKeyword(std::string_view keyword);
// Adds the shape's character and mesh to the movie, and returns the character.
std::int32_t shapeOf(const Item& item, Attributes& attributes, Workshop& workshop);

} // namespace Forge::Movie
