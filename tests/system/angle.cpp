/*
 * Checks the angle, fixed-point and quadratic functions against exact values, the standard library
 * and a recorded hash. Float angles count in turns: 0 looks along +z and 0.25 along +x; the fixed
 * ones split a turn into 65536 steps. One test bounds the error of the results, and a separate one
 * pins their exact bits, since a result can be accurate and still differ between machines. The
 * templated error helper serves the float and the double functions alike.
 */
#include "system/angle.h"
#include "geom2d/measure.h"
#include "system/fixed.h"
#include "system/power.h"

#include <gtest/gtest.h>

static constexpr long double kTurn = 6.283185307179586476925L;

TEST(Angle, headings)
{
    // The eight winds, exact at every one.
    static const struct
    {
        float heading, x, z;
    } kWinds[] = {{0, 0, 1},     {0.125f, 1, 1},    {0.25f, 1, 0},   {0.375f, 1, -1},
                  {0.5f, 0, -1}, {-0.375f, -1, -1}, {-0.25f, -1, 0}, {-0.125f, -1, 1}};
    for (const auto& wind : kWinds)
    {
        EXPECT_EQ(MATH_atan2(wind.x, wind.z), wind.heading);
        // Measured from (5, 9, 7) to the first point; the 8 units of height between them must not
        // alter the heading.
        EXPECT_EQ(PLANE_distanceheading({5 + wind.x, 1, 7 + wind.z}, {5, 9, 7}).heading, wind.heading);
        // On a diagonal both parts are sqrt(0.5), so that the point stays 1 away from the centre.
        const float side = wind.x != 0 && wind.z != 0 ? std::sqrt(0.5f) : 1;
        for (int turns : {0, -3, 1000})
        {
            // Eighths of a turn stay exact in a float even with 1000 turns added, so whole turns
            // must change nothing.
            const Vector3 point = PLANE_offset({0, 4, 0}, 1, wind.heading + float(turns));
            EXPECT_EQ(point, (Vector3{side * wind.x, 4, side * wind.z})) << wind.heading;
            // Wrapping gives -0.5 up to but not including 0.5, so half a turn comes back as -0.5.
            EXPECT_EQ(MATCHMATH_wrapTurn(wind.heading + float(turns)),
                      wind.heading == 0.5f ? -0.5f : wind.heading);
        }
    }
    EXPECT_EQ(MATH_atan2(0, 0), 0);
    EXPECT_FALSE(std::signbit(MATH_sin(0.5f))); // with -0, its heading would be on the other side
}

// Runs over the range and gives the largest error in units of the result's last place.
template<class Ours, class Exact>
static double largestError(double from, double to, Ours ours, Exact exact)
{
    double largest = 0;
    for (int i = 0; i <= 200000; ++i)
    {
        // Rounded to float first, so that both functions get the very same argument.
        const float x = float(from + (to - from) * i / 200000);
        const auto got = ours(x);
        const long double wanted = exact(x);
        // The step to the next larger value of the result's own type: floats are measured in float
        // steps, doubles in double steps. It is above 0 even for a result of 0.
        const auto place = std::nextafter(std::fabs(got), decltype(got)(INFINITY)) - std::fabs(got);
        largest = std::max(largest, double(std::fabs(got - wanted) / place));
    }
    return largest;
}

TEST(Angle, nearestFloat)
{
    // Half a unit is what rounding alone takes. Zeros other than at 0 are left out: there the standard
    // library's own argument is already rounded.
    EXPECT_LT(largestError(-0.49, 0.49, MATH_sin, [](float x) { return std::sin(kTurn * x); }), 0.501);
    EXPECT_LT(largestError(-0.24, 0.24, MATH_cos, [](float x) { return std::cos(kTurn * x); }), 0.501);
    EXPECT_LT(largestError(-1, 1, MATH_acos, [](float x) { return std::acos((long double)x) / kTurn; }),
              0.501);
    // With b negative the results lie beyond a quarter turn, on the far side.
    for (float b : {3.0f, -0.01f})
        EXPECT_LT(largestError(
                      -7, 5, [=](float a) { return MATH_atan2(a, b); },
                      [=](float a) { return std::atan2((long double)a, (long double)b) / kTurn; }),
                  0.501);
    // These are doubles.
    EXPECT_LT(largestError(-80, 80, MATH_exp, [](float x) { return std::exp((long double)x); }), 2);
    EXPECT_LT(largestError(0.001, 100, MATH_log, [](float x) { return std::log((long double)x); }), 4);
    // The value is about 6.1e-5, so this asks for agreement to some 1.6e-14 of it.
    EXPECT_NEAR(MATH_pow(0.98, 480), std::pow(0.98, 480), 1e-18);
    EXPECT_EQ(MATH_pow(0, 0), 1);
    EXPECT_EQ(MATH_pow(0, 2), 0);
}

TEST(Angle, sameBitsEverywhere)
{
    // A match replayed on another machine stands on this. A change here ends all recorded matches.
    std::uint64_t hash = 0;
    // Each value is mixed into what came before, so the order of the calls counts as well as the
    // bits. Widening a float to double is exact and hides no difference.
    const auto add = [&](auto value)
    { hash = std::rotl((hash ^ std::bit_cast<std::uint64_t>(double(value))) * 0x9E3779B97F4A7C15, 31); };
    for (int i = -50000; i < 50000; ++i)
    {
        const float x = float(i) * 0.000123f;
        const auto [sine, cosine] = MATH_sincos(x);
        add(sine);
        add(cosine);
        add(MATH_atan2(x, 1.7f - x));
        add(MATH_exp(x));
        // At i = 0 this takes the logarithm of 0, whose result goes into the hash too.
        add(MATH_log(std::fabs(x)));
        EXPECT_TRUE(sine == MATH_sin(x) && cosine == MATH_cos(x));
    }
    EXPECT_EQ(hash, 5917686548081978392u);
}

TEST(Fixed, anglesAndLengths)
{
    for (int angle = 0; angle < 65536; ++angle)
    {
        const Fixed sine = MATH_isin(FixedAngle(angle)), cosine = MATH_icos(FixedAngle(angle));
        ASSERT_EQ(sine, std::lround(std::sin(kTurn * angle / 65536) * 65536)) << angle;
        // Neighbouring angles lie about 6.28 units apart on this circle, so rounding sine and
        // cosine to whole units still leaves the angle recoverable.
        ASSERT_EQ(MATH_iatan2(sine, cosine), angle);
    }
    EXPECT_EQ(MATH_fixdiv(7 * 65536, 2 * 65536), 3 * 65536 + 32768);
    EXPECT_EQ(MATH_fixdiv(-1, 3), -21845); // towards 0
    EXPECT_EQ(MATH_ilength(-3, 4), 5);
    EXPECT_EQ(MATH_ilength(1, 1), 1);
    EXPECT_EQ(MATH_ilength(1499999999, 0), 1499999999);
    // The exact length is 2121320343.56: the fraction is dropped, and the result still fits 32
    // signed bits.
    EXPECT_EQ(MATH_ilength(1500000000, 1500000000), 2121320343);
}

TEST(Power, quadratics)
{
    static const struct
    {
        float a, b, c;
        // Roots are expected in rising order whatever the sign of a, and a double root once. For
        // 1, -10000, 1 the float square of b swallows the 4ac, so plain subtraction would give 0
        // for the small root.
        std::vector<float> roots;
    } kCases[] = {{1, -3, 2, {1, 2}}, {-1, 3, -2, {1, 2}},           {1, 0, -4, {-2, 2}}, {1, 2, 1, {-1}},
                  {1, 0, 1, {}},      {1, -10000, 1, {1e-4f, 1e4f}}, {0, 2, -1, {0.5f}},  {0, 0, 1, {}}};
    for (const auto& c : kCases)
    {
        const QuadraticRoots roots = MATH_solvequadratic(c.a, c.b, c.c);
        EXPECT_EQ(std::vector<float>(roots.root, roots.root + roots.count), c.roots);
    }
}
