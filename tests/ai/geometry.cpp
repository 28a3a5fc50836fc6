/*
 * Checks plane geometry with small cases that can be worked out by hand. Points lie on the pitch
 * in x and z, so y mostly stays 0. Only the camera test changes shared state, the match hooks, and
 * it puts them back at its end.
 */
#include "geom2d/geometry.h"
#include "ai/points.h"
#include "ai/view.h"
#include "system/angle.h"

TEST(Geometry, lines)
{
    // The first line is z = x + 10, which meets x = 50 at z = 60. The next pair is parallel and
    // gets the mark 666 in y.
    EXPECT_TRUE(isAt(AI_intersectLines({0, 0, 10}, {10, 0, 20}, {50, 0, 0}, {50, 0, 1}), 50, 60));
    EXPECT_EQ(AI_intersectLinesOr666({}, {1, 0, 1}, {5, 0, 0}, {7, 0, 2}), (Vector3{0, 666, 0}));
    EXPECT_TRUE(isAt(AI_projectOnLine({300, 0, 100}, {}, {10, 0, 10}), 200, 200));
    EXPECT_TRUE(isAt(AI_projectOnLine({300, 0, 100}, {7, 0, 9}, {7, 0, 9}), 7, 9));
    EXPECT_TRUE(isAt(AI_projectOnSegmentBox({}, {10, 0, 10}, {300, 0, 100}), 10, 10));
    EXPECT_TRUE(AI_segmentsCrossInX({}, {10, 0, 10}, {0, 0, 10}, {10, 0, 0}));
    EXPECT_FALSE(AI_segmentsCrossInX({}, {4, 0, 4}, {0, 0, 10}, {10, 0, 0}));
    // From (130, 40) the end (100, 0) is 30 and 40 away, which makes 50. The foot of (70, 40) lies
    // inside the segment, so there is no end to return.
    EXPECT_EQ(AI_segmentEndNearest({}, {100, 0, 0}, {130, 0, 40}, 20)->distance, 50);
    EXPECT_FALSE(AI_segmentEndNearest({}, {100, 0, 0}, {70, 0, 40}, 20));
}

TEST(Geometry, circles)
{
    // Away from the origin, so that a result that ignores the centre fails.
    const Vector3 centre{2000, 0, 2000};
    const auto segment = [&](Vector3 from, Vector3 to)
    { return AI_segmentCircleHit(centre + from, centre + to, centre, 50); };
    const auto circle = [&](float x, float radius) {
        return AI_circleCircleHit(centre, centre + Vector3{x, 0, 0}, 50, radius);
    };
    // The first chord runs 30 from the centre, so it meets the circle at x = 40, the root of 50 *
    // 50 - 30 * 30.
    const std::pair<GroundHits, std::vector<Vector3>> kCases[] = {
        {segment({-128, 0, 30}, {128, 0, 30}), {{40, 0, 30}, {-40, 0, 30}}},
        {segment({}, {50, 0, 0}), {{50, 0, 0}}},           // ends on it
        {segment({10, 0, 50}, {20, 0, 50}), {{0, 0, 50}}}, // doesn't touch the circle, but its extension does
        {segment({}, {20, 0, 0}), {}},
        {segment({50, 0, 0}, {50, 0, 0}), {}},
        {circle(80, 50), {{40, 0, -30}, {40, 0, 30}}},
        {circle(70, 20), {{50, 0, 0}}},
        {circle(10, 20), {}},
        {circle(0, 50), {}},
    };
    for (const auto& [hits, expected] : kCases)
    {
        ASSERT_EQ(hits.count, int(expected.size()));
        for (std::size_t i = 0; i < expected.size(); i++)
            EXPECT_TRUE(isAt(hits.points[i] - centre, expected[i].x, expected[i].z));
    }
}

TEST(Geometry, angles)
{
    EXPECT_FLOAT_EQ(AI_angleBetweenHalfTurns({1, 0, 0}, {-3, 0, -3}), 0.75f);
    EXPECT_EQ(AI_angleBetween({}, {-1, 0, -1}), 0);
    EXPECT_EQ(AI_cosAngleXZ({0, 5, 0}, {1, 0, 0}), 0);
    // 3 - -3 = 6 is more than half a turn, so a full turn is taken off, which leaves about -0.28.
    EXPECT_NEAR(AI_angleDifference(3, -3), 6 - kRadiansPerTurn, 1e-6);
    EXPECT_TRUE(isAt(AI_clampToAngleLines({-300, 0, 100}, {}, {0, 0, 50}, 0.8f), -200, 200));
    EXPECT_TRUE(isAt(AI_clampToAngleLines({-90, 0, 100}, {}, {0, 0, 50}, 0.8f), -90, 100));
}

TEST(Geometry, theCameraSeesAWedgeOfThePitch)
{
    const Vector3 ahead{0, 0, 1000}, aside{0, 0, 2500}, behind{-4000, 0, 0};
    // With no camera hooked up yet, even the point behind counts as seen.
    EXPECT_TRUE(AI_inCameraView(behind));
    const MatchHooks hooks = MATCH_hooks;
    MATCH_hooks.camera.view = [] { return std::optional(MatchCamera{{-3000, 800, 0}, {}, 1}); };
    EXPECT_TRUE(AI_inCameraView(ahead));
    EXPECT_FALSE(AI_inCameraView(aside));
    EXPECT_FALSE(AI_inCameraView(behind));
    MATCH_hooks = hooks;
}
