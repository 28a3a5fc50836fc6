// Each goes through many cases in turn: of a single one the processor would learn every branch.

#include "ai/team/space.h"
#include "ai/team/assignment.h"
#include "hot_path.h"
#include "match/core/match.h"
#include "system/random.h"

static constexpr int kWidth = 3360, kLength = 5040;

static std::vector<VoronoiPoint> drawPoints(std::size_t count)
{
    Random32 random;
    std::vector<VoronoiPoint> points(count);
    for (VoronoiPoint& point : points)
        point = {int(random.next() % kWidth) - kWidth / 2, int(random.next() % kLength) - kLength / 2};
    return points;
}

static void divide(VoronoiDiagram& diagram, const VoronoiPoint* sites)
{
    VORONOI_build(kWidth, kLength, diagram);
    for (int i = 0; i < VoronoiDiagram::kSites; i++)
        VORONOI_addSite(diagram, sites[i], PlayerRef::fromNumber(i));
    VORONOI_finish(diagram);
}

HOT_PATH("space: the pitch divided among 22", at_most(12, "us"))
{
    const std::vector<VoronoiPoint> sites = drawPoints(1024 * VoronoiDiagram::kSites);
    VoronoiDiagram diagram;
    std::size_t turn = 0;
    for (auto _ : state)
    {
        divide(diagram, &sites[turn++ % 1024 * VoronoiDiagram::kSites]);
        benchmark::DoNotOptimize(diagram);
    }
}

HOT_PATH("space: the owner of a point", at_most(150, "ns"))
{
    const std::vector<VoronoiPoint> points = drawPoints(65536);
    divide(match().partitions.diagrams[std::size_t(Partition::combined)], points.data());
    std::size_t turn = 0;
    for (auto _ : state)
        benchmark::DoNotOptimize(AISPACE_ownerAt(2, AISPACE_toGround(points[turn++ % 65536])));
}

HOT_PATH("assignment: 10 players to 10 jobs", at_most(1, "us"))
{
    Random32 random;
    std::vector<std::array<std::int32_t, 100>> costs(1024);
    for (auto& matrix : costs)
        std::ranges::generate(matrix, [&] { return random.next() % 10000; });
    std::array<int, 10> columns{};
    std::size_t turn = 0;
    for (auto _ : state)
        benchmark::DoNotOptimize(ASSIGN_solveFlat(costs[turn++ % 1024], columns, 5000));
}
