// That regions are the nearest sites' is checked by shape_check.sh.

#include "ai/points.h"
#include "ai/team/space/regions.h"
#include "ai/team/space/voronoi_dump.h"
#include "file/files.h"
#include "file/folder.h"

// Returns a diagram that is still open for more sites; the caller has to finish it before asking
// about regions. The area is centred on the origin, so x runs from -600 to 600 and y from -900 to
// 900.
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
    // The second site is about 2.2 from the first and the third is 1 beyond the edge. Both still
    // take up an index, so the last site is region 3.
    VoronoiDiagram diagram = growing({{100, 0}, {101, 2}, {601, 0}, {-100, 0}});
    EXPECT_EQ(AISPACE_findRegion(diagram, {}), kVoronoiNone); // not before it is finished
    ASSERT_TRUE(VORONOI_finish(diagram));
    // The two remaining sites lie at x 100 and -100, so the border is x = 0 and each gets half the
    // width, 600 by 1800.
    const float areas[] = {600 * 1800, 0, 0, 600 * 1800};
    for (VoronoiIndex region = 0; region < 4; region++)
        EXPECT_EQ(AISPACE_regionArea(region, diagram), areas[region]);
    // A ground point's z is the diagram's y. The edge at -900 belongs to the area and the one at
    // 900 does not.
    EXPECT_EQ(AISPACE_findRegion(diagram, {0, 0, -900}), 0);
    EXPECT_EQ(AISPACE_findRegion(diagram, {-1, 0, 0}), 3);
    EXPECT_EQ(AISPACE_findRegion(diagram, {0, 0, 900}), kVoronoiNone);
}

TEST(Voronoi, whatCannotBeDoneFailsIt)
{
    // The only site is outside, so there is no region to finish.
    VoronoiDiagram diagram = growing({{900, 0}});
    EXPECT_FALSE(VORONOI_finish(diagram));
    EXPECT_EQ(diagram.state, VoronoiState::failed);

    diagram = growing({{0, 0}});
    EXPECT_TRUE(VORONOI_finish(diagram));
    // Finishing twice is refused but does no harm to the state, whereas adding a site to a
    // finished diagram turns it into a failed one.
    EXPECT_FALSE(VORONOI_finish(diagram));
    EXPECT_EQ(diagram.state, VoronoiState::finished);
    EXPECT_EQ(VORONOI_addSite(diagram, {50, 50}, nullptr), kVoronoiNone);
    EXPECT_EQ(diagram.state, VoronoiState::failed);

    diagram = growing({});
    // Tries one site more than kSites. They lie on a curve, at least 20 apart, and all within the
    // area (site 21 is at 420, 441), so a refusal can only come from the count.
    for (int site = 0; site <= VoronoiDiagram::kSites; site++)
        EXPECT_EQ(VORONOI_addSite(diagram, {site * 20, site * site}, nullptr),
                  site < 22 ? site : kVoronoiNone);

    // However small the pools are, a diagram is either completed or not built at all.
    for (int VoronoiDiagram::*const used : {&VoronoiDiagram::vertexCount, &VoronoiDiagram::edgeCount})
        for (int left = 0; left < 30; left++)
        {
            diagram = growing({});
            // Pretends that all but `left` of 255 entries are taken, so the pool runs out at a
            // different step of the building each time.
            diagram.*used = 255 - left;
            VORONOI_addSite(diagram, {0, 0}, nullptr);
            const bool finished = VORONOI_finish(diagram);
            // The single site must own the whole area or nothing; a partly built region would show
            // up as some other size.
            EXPECT_EQ(AISPACE_regionArea(0, diagram), finished ? 1200 * 1800 : 0);
            EXPECT_LE(diagram.*used, 255);
        }
    EXPECT_FALSE(VORONOI_build(1200, 6554, diagram));
}

TEST(Voronoi, compactingKeepsTheRingsAndNothingElse)
{
    VoronoiDiagram diagram = growing({{100, 0}, {-300, 700}, {900, 0}, {-100, -50}, {400, -800}, {0, 200}});
    VORONOI_finish(diagram);
    // Lists the edges by their end points and neighbours, not by their places in the pools, since
    // compacting may renumber those.
    const auto rings = [&]
    {
        std::vector<std::tuple<VoronoiPoint, VoronoiPoint, VoronoiIndex>> edges;
        for (VoronoiIndex region = 0; region < diagram.faceCount; region++)
            for (const RegionEdge edge : RegionWalk(diagram, region))
                edges.emplace_back(edge.from, edge.to, edge.neighbour);
        return edges;
    };
    const auto before = rings();
    VORONOI_compact(diagram);
    // Wipes everything past the new counts. A link that still led to an entry there would change
    // the rings.
    std::fill(diagram.edges.begin() + diagram.edgeCount, diagram.edges.end(), VoronoiHalfEdge());
    std::fill(diagram.vertices.begin() + diagram.vertexCount, diagram.vertices.end(), VoronoiVertex());
    EXPECT_EQ(rings(), before);
    // One entry is left for each edge of a ring. There are fewer vertices, since regions that meet
    // share their corners.
    EXPECT_EQ(diagram.edgeCount, int(before.size()));
    EXPECT_LT(diagram.vertexCount, diagram.edgeCount);
}

TEST(Voronoi, dumpsAreAddedToTheirFiles)
{
    const TestFolder folder;
    const auto before = std::filesystem::current_path();
    // The dumps go to the current directory. It is set back before the checks, so that a failing
    // one cannot leave later tests in the temporary folder.
    std::filesystem::current_path(folder.path(""));
    VORONOI_dumpSites(growing({}));
    VORONOI_dumpSites(growing({{100, -7}}));
    VORONOI_dumpDcel(VORONOI_makePolygon(std::array<VoronoiPoint, 3>{{{0, 0}, {30, 0}, {0, -60}}}));
    std::string sites = FILE_readtext("voronoi.txt").value_or(""),
                dcel = FILE_readtext("dcel.txt").value_or("");
    std::filesystem::current_path(before);

    const std::string rule = "-------------------\n";
    // Each dump is framed by two rules, so two of them in a row where the second one was appended
    // to the first.
    EXPECT_EQ(sites,
              rule + "numinput=0;\n" + rule + rule + "input[0]=100;\ninput[1]=-7;\nnuminput=1;\n" + rule);
    std::ranges::replace(dcel, '\n', ' ');
    EXPECT_EQ(dcel, "3 1 3 1 0 0 1 0 2 255 2 0 0 2 1 0 255 0 0 0 0 2 1 255 0 0 0 2 0 0 1 30 0 2 0 -60 ");
}

TEST(Voronoi, aRegionIsMeasured)
{
    std::vector<VoronoiPoint> corners = {{0, 0}, {300, 0}, {0, 600}};
    const VoronoiDiagram triangle = VORONOI_makePolygon(corners);
    // From (20, 100) the left side is 20 away, the bottom 100 and the slope about 205, so the
    // nearest point is (0, 100).
    const Vector3 inside{20, 0, 100};
    EXPECT_TRUE(isAt(AISPACE_regionCentroid(0, triangle), 100, 200));
    EXPECT_TRUE(isAt(AISPACE_farthestCorner(triangle, inside)->point, 0, 600));
    EXPECT_TRUE(isAt(AISPACE_nearestBoundaryPoint(triangle, inside)->point, 0, 100));
    EXPECT_FALSE(AISPACE_nearestBoundaryPoint(triangle, {-5, 0, 5}));
    // The slope is about 268 from the origin, so a circle of 100 meets only the two straight
    // sides.
    const GroundHits crossings = AISPACE_circleCrossings(0, triangle, {}, 100);
    ASSERT_EQ(crossings.count, 2);
    EXPECT_TRUE(isAt(crossings.points[0], 100, 0));
    EXPECT_TRUE(isAt(crossings.points[1], 0, 100));

    // The area carries the sign of the corners' order. Reversed, the same 300 by 600 triangle
    // measures -90000 and has no centroid, yet it still contains its points.
    std::ranges::reverse(corners);
    const VoronoiDiagram clockwise = VORONOI_makePolygon(corners);
    EXPECT_EQ(AISPACE_regionArea(0, clockwise), -90000);
    EXPECT_FALSE(AISPACE_regionCentroid(0, clockwise));
    EXPECT_TRUE(AISPACE_regionContains(0, clockwise, inside));
}
