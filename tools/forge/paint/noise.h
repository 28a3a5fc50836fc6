// Smooth random patterns for painted pictures.
#pragma once

#include <cstdint>

namespace Forge
{

// Value noise from -1 to 1, whose features are about one unit apart. It repeats after `periodX` and `periodY`
// units, so that a texture can be tiled. The same seed gives the same pattern.
float tiledNoise(double x, double y, int periodX, int periodY, std::uint32_t seed);

} // namespace Forge
