// Whole numbers in place of fractions, for the geometry that the team AI computes in them: 16.16 fixed point
// (65536 is 1) and angles of 65536 to the turn.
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

// Towards 0; the divisor is not 0.
inline Fixed MATH_fixdiv(Fixed dividend, Fixed divisor)
{
    return Fixed(std::int64_t(dividend) * 65536 / divisor);
}

// The whole part of the length, for x and z up to 1.5 thousand million.
std::int32_t MATH_ilength(std::int32_t x, std::int32_t z);
