// Fixed-point numbers, in which the team AI computes its geometry: 16.16 values (65536 is 1) and angles with
// 65536 units to a turn.
#pragma once

#include "system/angle.h"

#include <cstdint>

using Fixed = std::int32_t;
using FixedAngle = std::uint16_t;

namespace Angle
{
inline std::int32_t toFixed(double value)
{
    return std::int32_t(std::bit_cast<std::uint64_t>(value * 65536 + kRounder));
}
} // namespace Angle

inline Fixed MATH_isin(FixedAngle angle)
{
    return Angle::toFixed(Angle::sine<double, std::uint64_t>(angle / 65536.0));
}

inline Fixed MATH_icos(FixedAngle angle)
{
    return MATH_isin(FixedAngle(angle + 0x4000));
}

inline FixedAngle MATH_iatan2(Fixed a, Fixed b)
{
    return FixedAngle(Angle::toFixed(Angle::arcTangent(a, b)));
}

// Rounds towards 0. The divisor must not be 0.
inline Fixed MATH_fixdiv(Fixed dividend, Fixed divisor)
{
    return Fixed(std::int64_t(dividend) * 65536 / divisor);
}

// Returns the vector's length, rounded down. x and z may go up to 1.5 billion.
std::int32_t MATH_ilength(std::int32_t x, std::int32_t z);
