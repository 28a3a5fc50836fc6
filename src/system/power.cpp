#include "system/power.h"

#include "system/angle.h"

// ln 2, split into two parts. The first has so few digits that its product with an integer is exact.
static constexpr double kLn2 = 0.6931471803691238, kLn2Rest = 1.9082149292705877e-10;

double MATH_exp(double x)
{
    if (x > 709)
        return std::numeric_limits<double>::infinity();
    if (x < -708)
        return 0;

    // e^x = 2^n e^r, where |r| is at most half of ln 2. Adding the rounder leaves n in the lowest bits.
    using Angle::kRounder;
    const double sum = x * 1.4426950408889634 + kRounder;
    const double n = sum - kRounder;
    const double r = (x - n * kLn2) - n * kLn2Rest;
    const double r2 = r * r, r4 = r2 * r2;
    const double series =
        ((0.5 + r * 0.16666666666666669) + r2 * (0.041666666666624164 + r * 0.008333333333330065)) +
        r4 * ((0.0013888888917196719 + r * 0.00019841269863040545) +
              r2 * (2.4801521322368692e-05 + r * 2.7557268480310024e-06)) +
        (r4 * r4) * (2.7620075879983367e-07 + r * 2.5100375832561234e-08);
    const double scale = std::bit_cast<double>((std::bit_cast<std::uint64_t>(sum) + 1023) << 52);
    return scale * (1 + (r + r2 * series));
}

double MATH_log(double x)
{
    if (!(x > 0))
        return x == 0 ? -std::numeric_limits<double>::infinity() : std::numeric_limits<double>::quiet_NaN();

    // x = 2^n m, with m between sqrt(1/2) and sqrt(2).
    const std::uint64_t bits = std::bit_cast<std::uint64_t>(x);
    const std::int64_t n = std::int64_t(bits - std::bit_cast<std::uint64_t>(0.7071067811865476)) >> 52;
    const double m = std::bit_cast<double>(bits - (std::uint64_t(n) << 52));
    const double f = (m - 1) / (m + 1);
    const double f2 = f * f, f4 = f2 * f2;
    const double series =
        (0.666666666666667 + f2 * 0.39999999999899505) +
        f4 * (0.28571428625975487 + f2 * 0.2222221113479508) +
        (f4 * f4) * ((0.18182889125261723 + f2 * 0.15331721600556042) + f4 * 0.14616449685043406);
    return double(n) * kLn2 + (2 * f + (f * f2 * series + double(n) * kLn2Rest));
}

double MATH_pow(double base, double power)
{
    return power == 0 ? 1 : MATH_exp(power * MATH_log(base));
}

QuadraticRoots MATH_solvequadratic(float a, float b, float c)
{
    if (a == 0)
        return b == 0 ? QuadraticRoots{0, {}} : QuadraticRoots{1, {-c / b}};
    const double inside = double(b) * b - 4 * double(a) * c;
    if (inside < 0)
        return {0, {}};
    if (inside == 0)
        return {1, {float(b / (-2.0 * a))}};
    // Both terms of the sum have the same sign, so no digits cancel out. The other root follows from the
    // product of the roots.
    const double sum = -0.5 * (b + std::copysign(std::sqrt(inside), double(b)));
    const float one = float(sum / a), other = float(c / sum);
    return one < other ? QuadraticRoots{2, {one, other}} : QuadraticRoots{2, {other, one}};
}
