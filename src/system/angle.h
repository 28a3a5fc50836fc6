// Sines, cosines and headings. Angles are fractions of a turn: 1 is the full circle. A heading of 0 points
// along +z and 0.25 along +x, so its direction is x = sine, z = cosine, and the heading of an offset is
// MATH_atan2(dx, dz).
//
// A match must run identically on every machine, but the C library's functions differ between versions. These
// functions use only operations that every processor rounds in the same way. Nearly all results are the
// nearest float, and at quarter turns they are exact.
#pragma once

#include <bit>
#include <cmath>
#include <cstdint>

inline constexpr float kTurnsPerRadian = 0.15915494309f;
inline constexpr float kRadiansPerTurn = 6.28318530718f;

struct SineCosine
{
    float sine, cosine;
};

namespace Angle
{

// Adding this number to a double and subtracting it again rounds the double to an integer. After the
// addition, the integer also stands in the lowest bits.
inline constexpr double kRounder = 0x1.8p52;

// Real is a double, or a vector of two doubles.
template<class Real, class Bits>
inline Real sine(Real turns)
{
    // Reduces the angle to its difference from the nearest half turn. The sine changes its sign if that is an
    // odd number of half turns.
    const Real sum = turns * 2 + kRounder;
    const Real rest = turns - (sum - kRounder) * 0.5;
    const Bits sign = std::bit_cast<Bits>(sum) << 63;

    const Real r2 = rest * rest, r4 = r2 * r2;
    const Real series = (6.28318530717927 + r2 * -41.341702239903675) +
                        r4 * (81.60524914901583 + r2 * -76.70584754377326) +
                        (r4 * r4) * ((42.058134871372054 + r2 * -15.081483206893) + r4 * 3.6658551595639612);
    return std::bit_cast<Real>(std::bit_cast<Bits>(rest) ^ sign) * series;
}

inline double arcTangent(double a, double b)
{
    const double sideA = std::fabs(a), sideB = std::fabs(b);
    const double less = sideA < sideB ? sideA : sideB;
    const double more = sideA < sideB ? sideB : sideA;
    // Angles that are nearer to an eighth of a turn than to an axis are computed as the difference from that.
    // This keeps the ratio small, so that a short series suffices.
    const bool steep = less > 0.41421356237309503 * more;
    const double above = steep ? less - more : less;
    const double below = steep ? less + more : more;
    const double ratio = above / (below > 0x1p-1000 ? below : 0x1p-1000); // (0, 0) gives 0

    const double r2 = ratio * ratio, r4 = r2 * r2;
    const double series = ((0.15915494309177514 + r2 * -0.0530516476075178) +
                           r4 * (0.03183097756276978 + r2 * -0.022735898840081484)) +
                          (r4 * r4) * ((0.017671700524668457 + r2 * -0.014312092460293063) +
                                       r4 * (0.011099780359216976 + r2 * -0.0059929962546046165));
    double turns = (steep ? 0.125 : 0.0) + ratio * series;
    turns = sideA > sideB ? 0.25 - turns : turns;
    turns = b < 0 ? 0.5 - turns : turns;
    return std::copysign(turns, a);
}

} // namespace Angle

// Adding 0 turns -0 into +0.
inline float MATH_sin(float turns)
{
    return float(Angle::sine<double, std::uint64_t>(turns)) + 0.0f;
}

inline float MATH_cos(float turns)
{
    return float(Angle::sine<double, std::uint64_t>(turns + 0.25)) + 0.0f;
}

inline SineCosine MATH_sincos(float turns)
{
    using Pair = double __attribute__((vector_size(16)));
    using Bits = std::uint64_t __attribute__((vector_size(16)));
    const Pair both = Angle::sine<Pair, Bits>(Pair{turns, turns + 0.25});
    return {float(both[0]) + 0.0f, float(both[1]) + 0.0f};
}

// Returns the angle whose sine and cosine have the ratio a : b, from -0.5 to 0.5; 0 for (0, 0).
inline float MATH_atan2(float a, float b)
{
    return float(Angle::arcTangent(a, b));
}

// Returns 0 to 0.5; the cosine must lie in -1..1.
inline float MATH_acos(float cosine)
{
    const double c = cosine;
    return float(Angle::arcTangent(std::sqrt((1 - c) * (1 + c)), c));
}

// Returns the same angle between -0.5 and 0.5 (exclusive): how far to turn, and to which side.
inline float MATCHMATH_wrapTurn(float turns)
{
    const double rest = turns - ((turns + Angle::kRounder) - Angle::kRounder);
    return rest < 0.5 ? float(rest) : -0.5f;
}
