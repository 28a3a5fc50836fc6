// That regions are the nearest sites' is checked by shape_check.sh.

#include "ai/points.h"
#include "ai/team/regions.h"

static VoronoiDiagram growing(std::initializer_list<VoronoiPoint> sites)
{
    VoronoiDiagram diagram;
    VORONOI_build(1200, 1800, diagram);
    for (const VoronoiPoint site : sites)
        VORONOI_addSite(diagram, site, nullptr);
    return diagram;
}

TEST(Voronoi, sitesOutsideOrTooNearHaveNoRegion)
{
    VoronoiDiagram diagram = growing({{100, 0}, {101, 2}, {601, 0}, {-100, 0}});
    EXPECT_EQ(AISPACE_findRegion(diagram, {}), kVoronoiNone); // not before it is finished
    ASSERT_TRUE(VORONOI_finish(diagram));
    const float areas[] = {600 * 1800, 0, 0, 600 * 1800};
    for (VoronoiIndex region = 0; region < 4; region++)
        EXPECT_EQ(AISPACE_regionArea(region, diagram), areas[region]);
    EXPECT_EQ(AISPACE_findRegion(diagram, {0, 0, -900}), 0);
    EXPECT_EQ(AISPACE_findRegion(diagram, {-1, 0, 0}), 3);
    EXPECT_EQ(AISPACE_findRegion(diagram, {0, 0, 900}), kVoronoiNone);
}

TEST(Voronoi, whatCannotBeDoneFailsIt)
{
    VoronoiDiagram diagram = growing({{900, 0}});
    EXPECT_FALSE(VORONOI_finish(diagram));
    EXPECT_EQ(diagram.state, VoronoiState::failed);

    diagram = growing({{0, 0}});
    EXPECT_TRUE(VORONOI_finish(diagram));
    EXPECT_FALSE(VORONOI_finish(diagram));
    EXPECT_EQ(diagram.state, VoronoiState::finished);
    EXPECT_EQ(VORONOI_addSite(diagram, {50, 50}, nullptr), kVoronoiNone);
    EXPECT_EQ(diagram.state, VoronoiState::failed);

    diagram = growing({});
    for (int site = 0; site <= VoronoiDiagram::kSites; site++)
        EXPECT_EQ(VORONOI_addSite(diagram, {site * 20, site * site}, nullptr),
                  site < 22 ? site : kVoronoiNone);

    // Whatever is left of the pools, it is finished whole or not at all.
    for (int VoronoiDiagram::*const used : {&VoronoiDiagram::vertexCount, &VoronoiDiagram::edgeCount})
        for (int left = 0; left < 30; left++)
        {
            diagram = growing({});
            diagram.*used = 255 - left;
            VORONOI_addSite(diagram, {0, 0}, nullptr);
            const bool finished = VORONOI_finish(diagram);
            EXPECT_EQ(AISPACE_regionArea(0, diagram), finished ? 1200 * 1800 : 0);
            EXPECT_LE(diagram.*used, 255);
        }
    EXPECT_FALSE(VORONOI_build(1200, 6554, diagram));
}

TEST(Voronoi, aRegionIsMeasured)
{
    std::vector<VoronoiPoint> corners = {{0, 0}, {300, 0}, {0, 600}};
    const VoronoiDiagram triangle = VORONOI_makePolygon(corners);
    const Vector3 inside{20, 0, 100};
    EXPECT_TRUE(isAt(AISPACE_regionCentroid(0, triangle), 100, 200));
    EXPECT_TRUE(isAt(AISPACE_farthestCorner(triangle, inside)->point, 0, 600));
    EXPECT_TRUE(isAt(AISPACE_nearestBoundaryPoint(triangle, inside)->point, 0, 100));
    EXPECT_FALSE(AISPACE_nearestBoundaryPoint(triangle, {-5, 0, 5}));
    const GroundHits crossings = AISPACE_circleCrossings(0, triangle, {}, 100);
    ASSERT_EQ(crossings.count, 2);
    EXPECT_TRUE(isAt(crossings.points[0], 100, 0));
    EXPECT_TRUE(isAt(crossings.points[1], 0, 100));

    std::ranges::reverse(corners);
    const VoronoiDiagram clockwise = VORONOI_makePolygon(corners);
    EXPECT_EQ(AISPACE_regionArea(0, clockwise), -90000);
    EXPECT_FALSE(AISPACE_regionCentroid(0, clockwise));
    EXPECT_TRUE(AISPACE_regionContains(0, clockwise, inside));
}
