// The models that lab draws to show and check the render methods. They also serve as examples for generators.
#pragma once

#include "forge/model/model_writer.h"
#include "forge/motion/skeleton.h"

namespace Forge
{

enum class Dress
{
    vertexColours,
    kitPage // the kit comes from a texture of 512 x 512 whose lower right corner is white
};

// A footballer of lofted tubes at rest, weighted to the body's bones, in the game's units. `sides` is the
// number of vertices in a ring.
Mesh tubeFigure(const Motion::Body& body, int sides, Dress dress = Dress::vertexColours);

// A plain white shape, for textures that should not show.
std::vector<std::byte> whiteShape();

} // namespace Forge
