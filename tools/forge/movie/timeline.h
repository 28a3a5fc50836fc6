// From what stands in a clip to the player's frames, here called ticks. A `frame` of the source is a state of
// the clip: one tick or a short animation, at whose end it stays or goes on to another.
#pragma once

#include "forge/movie/elements.h"

namespace Forge::Movie
{

// The parameters are variables that have these values unless whoever places the clip gives others. `left` is
// added to the x of all elements.
Timeline timelineOf(std::span<const Item> items, const Constants& constants, Workshop& workshop,
                    const Style& parameters = {}, float left = 0);

} // namespace Forge::Movie
