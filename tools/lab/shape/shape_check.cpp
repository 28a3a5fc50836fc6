/*
 * Compares the AI's pitch partitions and its assignment solver with answers found by brute force.
 * checkShapes() first tries random cost matrices, then puts the players into one layout after
 * another, rebuilds the partitions and tests them at random points, by their total area and by
 * whether neighbours know each other. The random numbers come from one shared generator that is
 * not seeded here, so an extra draw shifts the cases that come after it.
 */
#include "lab/shape/shape_check.h"

#include "ai/team/space/assignment.h"
#include "ai/team/space/space.h"
#include "geom2d/measure.h"
#include "match/core/actors.h"
#include "match/core/besim.h"
#include "system/random.h"

#include <numeric>

namespace Lab
{

namespace
{

Random32 g_random;

int draw(int lowest, int highest)
{
    return lowest + int(g_random.next() % std::uint32_t(highest - lowest + 1));
}

// Within that share of the pitch, on a lattice of that many steps to a side.
Vector3 drawPoint(float share, int steps)
{
    // Truncation puts the points on whole units. With 3 steps an axis has only seven values, -3/3
    // to 3/3, which makes 49 points, so players can share one.
    const auto along = [&](float half)
    { return std::trunc(half * share * float(draw(-steps, steps)) / float(steps)); };
    return {along(match().pitch.halfWidth), 0, along(match().pitch.halfLength)};
}

// Besides chance, all that is hard to divide: equal distances, straight rows, the lines themselves.
struct Layout
{
    const char* name;
    Vector3 (*place)(int player);
};
// The row and the ring draw nothing: their players stand the same in each round and only the
// probed points vary.
constexpr Layout kLayouts[] = {
    {"anywhere", [](int) { return drawPoint(1, 5000); }},
    {"partly off the pitch", [](int player) { return drawPoint(player % 11 < 2 ? 1 : 1.2f, 5000); }},
    {"in a scrum", [](int) { return drawPoint(0.02f, 5000); }},
    {"on a lattice", [](int) { return drawPoint(1, 3); }},
    {"in a row",
     [](int player) {
         // 7 and 22 have no common factor, so the numbers 0 to 21 get 22 different slots in mixed
         // order: player 1 gets slot 7 and the factor -165, player 3 slot 21 and 465. (3, 0, 4) is
         // 5 long, which puts neighbouring slots 225 apart.
         return Vector3{3, 0, 4} * float(player * 7 % 22 * 45 - 480);
     }},
    {"nearly in a row",
     [](int player) {
         return Vector3{float(draw(-1, 1)), 0, float(player * 200 - 2100)} * 0.8f;
     }},
    {"in a ring", [](int player) { return PLANE_offset({}, 480, float(player * 5) / 22); }},
};

struct Findings
{
    int points = 0, wrongOwners = 0, wrongNeighbours = 0;
    double worstArea = 0; // as a share of the pitch

    bool areGood() const
    {
        // Without the test for points, a layout whose probes were all too close to call would
        // pass.
        return points > 0 && wrongOwners == 0 && wrongNeighbours == 0 && worstArea <= 0.001;
    }
};

// Nothing when two are about equally near. Sites without a region do not count.
std::optional<PlayerRef> findNearestSite(const VoronoiDiagram& diagram, Vector3 point)
{
    PlayerRef nearest;
    float least = 1e9f, second = least;
    for (const VoronoiFace& face : diagram.sites())
        if (face.edge != kVoronoiNone)
        {
            const float distance = MATCHMATH_planarDistance(point, AISPACE_toGround(face.site));
            nearest = distance < least ? face.owner : nearest;
            // Needs `least` from before this site. Distances of 30, 10 and 20 take `second` from
            // 1e9 to 30 and then 20, while `least` ends at 10. With no site both stay at 1e9, so
            // the difference is 0 and nothing is returned.
            second = std::min(second, std::max(least, distance));
            least = std::min(least, distance);
        }
    return second - least < 4 ? std::nullopt : std::optional(nearest);
}

void checkPartition(int side, Partition partition, Findings& findings)
{
    const VoronoiDiagram& diagram = AISPACE_diagram(partition);
    double area = 0;
    for (VoronoiIndex region = 0; region < diagram.faceCount; region++)
    {
        area += AISPACE_regionArea(region, diagram);
        // The question below names the neighbour first, so that an edge which only this region
        // knows is counted. Edges without length are left out.
        for (const RegionEdge edge : RegionWalk(diagram, region))
            if (edge.neighbour != kVoronoiNone && edge.from != edge.to)
                findings.wrongNeighbours += !AISPACE_regionsTouch(
                    partition, *diagram.faces[edge.neighbour].owner, *diagram.faces[region].owner);
    }
    const double pitch = double(match().pitch.width) * match().pitch.length;
    // Gaps and overlaps between regions move the ratio away from 1: regions that add up to 1.0004
    // pitches give 0.0004.
    findings.worstArea = std::max(findings.worstArea, std::fabs(area / pitch - 1));
    for (int i = 0; i < 20; i++)
    {
        const Vector3 point = drawPoint(0.999f, 5000);
        if (const auto nearest = findNearestSite(diagram, point))
        {
            findings.points++;
            findings.wrongOwners += AISPACE_ownerAt(side, point) != *nearest;
        }
    }
}

bool checkLayout(const Layout& layout)
{
    Findings findings;
    for (int round = 0; round < 200; round++)
    {
        for (const MatchPlayer& player : match().players)
            ACTOR_of(player).setPosition(layout.place(PlayerRef(player).number()));
        // Has to come after all players are moved and before the checks, which read the diagrams
        // as they were last built.
        AISPACE_rebuildAll();
        checkPartition(0, Partition::home, findings);
        checkPartition(1, Partition::away, findings);
        checkPartition(2, Partition::combined, findings);
    }
    std::printf(
        "players %-21s %5d points, %d with a wrong owner; %d edges known from one side only; areas off by "
        "%.4f %% at most\n",
        layout.name, findings.points, findings.wrongOwners, findings.wrongNeighbours,
        findings.worstArea * 100);
    return findings.areGood();
}

// Small ranges give many equal costs.
bool solvesBest(std::size_t size, int range)
{
    std::vector<std::int32_t> costs(size * size);
    std::ranges::generate(costs, [=] { return draw(-range, range); });
    const auto costOf = [&](const std::vector<int>& columns)
    {
        int sum = 0;
        for (std::size_t row = 0; row < size; row++)
            sum += costs[row * size + std::size_t(columns[row])];
        return sum;
    };
    std::vector<int> solved(size, -1), order(size);
    std::iota(order.begin(), order.end(), 0);
    // `solved` starts as -1, so a row that got no column fails here, before costOf() could use it
    // as an index.
    if (!ASSIGN_solveFlat(costs, solved, 1000000) || !std::ranges::is_permutation(solved, order))
        return false;
    int least = costOf(order);
    // `order` starts sorted, so this visits all arrangements, 5040 of them for size 7, and ends
    // when it wraps round. Only costs are compared, since several arrangements can be equally
    // cheap.
    while (std::ranges::next_permutation(order).found)
        least = std::min(least, costOf(order));
    return costOf(solved) == least;
}

bool checkAssignments()
{
    int matrices = 0, wrong = 0;
    for (std::size_t size = 1; size <= 7; size++)
        for (const int range : {1, 10, 100000})
            for (int round = 0; round < 100; round++, matrices++)
                wrong += !solvesBest(size, range);
    std::printf("%d assignments, %d dearer than the best\n", matrices, wrong);
    return wrong == 0;
}

} // namespace

bool checkShapes()
{
    BE_startmatch(1);
    bool good = checkAssignments();
    // &= does not stop at a failure, so the remaining layouts are still checked and printed.
    for (const Layout& layout : kLayouts)
        good &= checkLayout(layout);
    return good;
}

} // namespace Lab
