// Colours as the graphics device takes them.
#pragma once

#include <algorithm>
#include <cstdint>

namespace Sorvik::Colour
{

// Returns 0xAARRGGBB. The channels go from 0 to 1; they are multiplied by 255 and truncated.
constexpr std::uint32_t pack(float alpha, float red, float green, float blue)
{
    std::uint32_t packed = 0;
    for (const float channel : {alpha, red, green, blue})
        packed = packed << 8 | std::uint32_t(std::clamp(channel, 0.0f, 1.0f) * 255);
    return packed;
}

} // namespace Sorvik::Colour
