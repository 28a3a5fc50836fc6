/*
 * Moves a ball along a line against a capsule and checks the time, centre and normal of first
 * contact. One test has figures worked by hand; the other compares 2000 made-up cases with
 * distances measured step by step.
 */
#include "system/sweep.h"

#include <gtest/gtest.h>

TEST(Sweep, meetsTheSide)
{
    const Capsule shin = {{{0, 0, 0}, {0, 10, 0}}, 2};
    const auto hit = GEOM_sweeptest({-10, 5, 0}, {10, 5, 0}, 3, shin);
    ASSERT_TRUE(hit);
    // They touch with the centres 3 + 2 = 5 apart, at x = -5: 5 of the 20 units.
    EXPECT_FLOAT_EQ(hit->time, 0.25f);
    EXPECT_EQ(hit->centre, (Vector3{-5, 5, 0}));
    EXPECT_EQ(hit->normal, (Vector3{-1, 0, 0}));
    EXPECT_FALSE(GEOM_sweeptest({-10, 5, 0}, {-6, 5, 0}, 3, shin)); // stops short
    // The ball starts on the axis, already touching, so the normal points back against its
    // movement.
    EXPECT_EQ(GEOM_sweeptest({0, 5, 0}, {0, 5, 9}, 3, shin)->normal, (Vector3{0, 0, -1}));
}

// Against small steps along the way, for limbs and flights of every direction.
TEST(Sweep, firstContact)
{
    std::uint32_t state = 1;
    const auto random = [&](float from, float to)
    {
        // Unsigned overflow wraps, so each run gets the same cases.
        state = state * 1664525 + 1013904223;
        return from + (to - from) * float(state >> 8) / 16777216;
    };
    const auto point = [&] { return Vector3{random(-20, 20), random(-20, 20), random(-20, 20)}; };
    int hits = 0;
    for (int i = 0; i < 2000; ++i)
    {
        Capsule limb = {{point(), point()}, random(0.5f, 4)};
        if (i % 10 == 0)
            limb.ends[1] = limb.ends[0]; // a ball of a limb
        const Vector3 from = point(), to = point();
        const float reach = 3 + limb.radius;
        const auto distance = [&](float time)
        {
            const Vector3 centre = from + (to - from) * time, axis = limb.ends[1] - limb.ends[0];
            // The lower bound avoids 0 / 0 when both ends coincide.
            const float along = VEC3_dot(centre - limb.ends[0], axis) / std::max(VEC3_dot(axis, axis), 1e-9f);
            return VEC3_distance(centre, limb.ends[0] + axis * std::clamp(along, 0.0f, 1.0f));
        };
        const auto hit = GEOM_sweeptest(from, to, 3, limb);
        hits += hit.has_value();
        // At time 0 they may already overlap, closer than reach.
        if (hit && hit->time > 0)
        {
            EXPECT_NEAR(distance(hit->time), reach, 0.01f);
        }
        for (float time = 0; time <= (hit ? hit->time - 0.001f : 1); time += 0.01f)
            ASSERT_GT(distance(time), reach - 0.01f) << "case " << i;
    }
    EXPECT_GT(hits, 300);
}
