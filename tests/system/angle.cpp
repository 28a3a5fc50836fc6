#include "system/angle.h"
#include "system/plane.h"

#include <gtest/gtest.h>

TEST(Angle, headings)
{
    // The eight winds, exact at every quarter.
    static const struct
    {
        float heading, x, z;
    } kWinds[] = {{0, 0, 1},     {0.125f, 1, 1},    {0.25f, 1, 0},   {0.375f, 1, -1},
                  {0.5f, 0, -1}, {-0.375f, -1, -1}, {-0.25f, -1, 0}, {-0.125f, -1, 1}};
    for (const auto& wind : kWinds)
    {
        EXPECT_EQ(MATH_atan2(wind.x, wind.z), wind.heading);
        EXPECT_EQ(PLANE_distanceheading({5 + wind.x, 1, 7 + wind.z}, {5, 9, 7}).heading, wind.heading);
        const float side = wind.x != 0 && wind.z != 0 ? std::sqrt(0.5f) : 1;
        for (int turns : {0, -3, 1000})
        {
            const Vector3 point = PLANE_offset({0, 4, 0}, 1, wind.heading + float(turns));
            EXPECT_EQ(point, (Vector3{side * wind.x, 4, side * wind.z})) << wind.heading;
        }
    }
    EXPECT_EQ(MATH_atan2(0, 0), 0);
    EXPECT_FALSE(std::signbit(MATH_sin(0.5f)));
}
