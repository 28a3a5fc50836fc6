// Shares between 0 and 1, with which the generators blend colours, points and figures.
#pragma once

#include "system/vector.h"

#include <algorithm>

namespace Forge
{

template<class Value>
constexpr Value mix(Value from, Value to, float share)
{
    return from + (to - from) * share;
}

// Both return 0 at `from` and 1 at `to`, which may be the lower of the two; the second eases in and out.
constexpr float ramp(float from, float to, float value)
{
    return std::clamp((value - from) / (to - from), 0.0f, 1.0f);
}
constexpr float ease(float from, float to, float value)
{
    const float share = ramp(from, to, value);
    return share * share * (3 - 2 * share);
}

// Multiplies each component by its own factor.
constexpr Vector3 scaled(Vector3 a, Vector3 factors)
{
    return {a.x * factors.x, a.y * factors.y, a.z * factors.z};
}

} // namespace Forge
