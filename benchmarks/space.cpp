// Each goes through many cases in turn: of a single one the processor would learn every branch.

#include "ai/team/space/space.h"
#include "ai/team/space/assignment.h"
#include "ai/team/space/partition.h"
#include "hot_path.h"
#include "match/core/match.h"
#include "system/random.h"

static constexpr int kWidth = 4300, kLength = 6400;

// Points spread around the centre of the pitch: x from -2150 to 2149, z from -3200 to 3199.
static std::vector<VoronoiPoint> drawPoints(std::size_t count)
{
    Random32 random;
    std::vector<VoronoiPoint> points(count);
    for (VoronoiPoint& point : points)
        point = {int(random.next() % kWidth) - kWidth / 2, int(random.next() % kLength) - kLength / 2};
    return points;
}

// Divides the pitch among the first kSites points, so the caller must pass at least that many.
// Sites go in between build and finish, and point i belongs to player number i.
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
        // The remainder is taken first and then multiplied: turn 1025 uses set 1, which starts at
        // point 22. After 1,024 sets it begins again.
        divide(diagram, &sites[turn++ % 1024 * VoronoiDiagram::kSites]);
        benchmark::DoNotOptimize(diagram);
    }
}

HOT_PATH("space: the owner of a point", at_most(150, "ns"))
{
    const std::vector<VoronoiPoint> points = drawPoints(65536);
    // Built in the match's own combined diagram, because AISPACE_ownerAt is given only a point and
    // a number and has to find the diagram itself.
    divide(match().partitions.diagrams[std::size_t(Partition::combined)], points.data());
    std::size_t turn = 0;
    for (auto _ : state)
        benchmark::DoNotOptimize(AISPACE_ownerAt(2, AISPACE_toGround(points[turn++ % 65536])));
}

// The game's costs are distances, and those take longer than random costs, because neighbours bid for
// the same places.
HOT_PATH("assignment: 10 players near their 10 places", at_most(1, "us"))
{
    constexpr std::size_t size = 10, cases = 1024;
    const std::vector<VoronoiPoint> points = drawPoints(2 * size * cases);
    std::vector<std::array<std::int32_t, size * size>> costs(cases);
    for (std::size_t i = 0; i < cases; i++)
    {
        // Each case owns 20 points: the first ten are the places, the other ten only shift the
        // players away from them.
        const VoronoiPoint *places = &points[2 * size * i], *lots = places + size;
        for (std::size_t row = 0; row < size; row++)
        {
            // Up to 12 yards to the side, 17 ahead or behind.
            const VoronoiPoint player = {places[row].x + lots[row].x / 3, places[row].z + lots[row].z / 3};
            // One row for each player and one column for each place: player 3 to place 4 is entry
            // 34. A player's own place is on the diagonal, usually cheap but not always the
            // cheapest.
            for (std::size_t column = 0; column < size; column++)
                costs[i][row * size + column] =
                    MATH_ilength(player.x - places[column].x, player.z - places[column].z);
        }
    }
    std::array<int, size> columns{};
    std::size_t turn = 0;
    for (auto _ : state)
        benchmark::DoNotOptimize(ASSIGN_solveFlat(costs[turn++ % cases], columns, 100000));
}
