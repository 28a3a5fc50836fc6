// The models that lab draws to show and check the render methods. They also serve as examples for generators.
#pragma once

#include "forge/model/model_writer.h"
#include "forge/motion/skeleton.h"

namespace Forge
{

// A footballer of lofted tubes at rest, weighted to the body's bones, in the game's units. `sides` is the
// number of vertices in a ring.
Mesh tubeFigure(const Motion::Body& body, int sides);

// A plain white shape, for textures that should not show.
std::vector<std::byte> whiteShape();

} // namespace Forge
