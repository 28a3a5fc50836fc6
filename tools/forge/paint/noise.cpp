/*
 * Hashes the corners of the grid cell around a point and blends the four values, with a blend that
 * flattens at the grid lines so that neighbouring cells join smoothly.
 */
#include "forge/paint/noise.h"

namespace Forge
{

// An integer hash of a grid point, scaled to the range from -1 to 1.
static float valueAtGridPoint(int x, int y, std::uint32_t seed)
{
    std::uint32_t bits =
        std::uint32_t(x) * 0x9E3779B1 ^ std::uint32_t(y) * 0x85EBCA77 ^ (seed + 1) * 0xC2B2AE3D;
    bits = (bits ^ bits >> 15) * 0x2C1B3C6D;
    bits = (bits ^ bits >> 12) * 0x297A2D39;
    return float((bits ^ bits >> 15) >> 8) / (1 << 23) - 1;
}

float tiledNoise(double x, double y, int periodX, int periodY, std::uint32_t seed)
{
    const int left = int(std::floor(x)), top = int(std::floor(y));
    // The remainder of a negative number is negative in C++, so the period is added and the
    // remainder taken again: -1 with a period of 4 gives 3.
    const auto wrap = [](int value, int period) { return (value % period + period) % period; };
    const auto at = [&](int dx, int dy)
    { return valueAtGridPoint(wrap(left + dx, periodX), wrap(top + dy, periodY), seed); };
    const auto smoothstep = [](double t) { return float(t * t * (3 - 2 * t)); };
    const float across = smoothstep(x - left);
    return std::lerp(std::lerp(at(0, 0), at(1, 0), across), std::lerp(at(0, 1), at(1, 1), across),
                     smoothstep(y - top));
}

} // namespace Forge
