/*
 * Answers questions about players in terms of their regions: who owns a point, whose regions
 * touch, which corner suits a purpose and where a line leaves the region. Most queries walk the
 * edges of a player's region and offer each neighbour or corner to a Cheapest, which keeps the
 * best. They read the partitions as last built but take the players' positions as they are now, so
 * the two can differ by a few steps. A player without a region gives an empty walk, and each query
 * then returns its empty value or fallback.
 */
#include "ai/team/space/space.h"

#include "geom2d/measure.h"
#include "match/core/actors.h"
#include "match/core/search.h"

namespace
{

// Keeps the cheapest of the candidates that it is offered; the first one if several cost the same.
template<class Thing, class Cost = float>
struct Cheapest
{
    std::optional<Thing> thing;
    Cost cost{};

    void offer(Thing offered, Cost offeredCost)
    {
        // Until something is held, the cost has no meaning and is not compared.
        if (thing && offeredCost >= cost)
            return;
        thing = offered;
        cost = offeredCost;
    }
};

} // namespace

// Callers pass in kVoronoiNone unchecked, for a point in no region and for the far side of a
// border edge, so the bound must turn that away too.
static PlayerRef ownerOf(Partition partition, VoronoiIndex region)
{
    const VoronoiDiagram& diagram = AISPACE_diagram(partition);
    return region < diagram.faceCount ? diagram.faces[region].owner : nullptr;
}

RegionWalk AISPACE_regionWalkStart(Partition partition, const MatchPlayer& player)
{
    return {AISPACE_diagram(partition), AISPACE_regionOf(partition, player)};
}

PlayerRef AISPACE_ownerAt(int side, Vector3 point)
{
    const Partition partition = side == 0   ? Partition::home
                                : side == 1 ? Partition::away
                                            : Partition::combined;
    return ownerOf(partition, AISPACE_findRegion(AISPACE_diagram(partition), point));
}

PlayerRef AISPACE_ownerAtPlayer(const MatchPlayer& player)
{
    // The search is among the opponents' regions only, so the result is the opponent in whose
    // region this player stands. If the position lies in no region, the nearest opponent takes his
    // place.
    const int other = player.team->opponent->index;
    const Vector3 position = PLAYER_getPosition(player);
    const PlayerRef owner = AISPACE_ownerAt(other, position);
    return owner ? owner : TEAM_findNearestPlayer(other, position).player;
}

// Edges of no length count as well, so two regions that meet in a single point across such an edge
// are touching.
bool AISPACE_regionsTouch(Partition partition, const MatchPlayer& player, const MatchPlayer& other)
{
    for (const RegionEdge edge : AISPACE_regionWalkStart(partition, player))
        if (ownerOf(partition, edge.neighbour) == other)
            return true;
    return false;
}

// The combined partition holds both teams and their goalkeepers, so the neighbour may be an
// opponent.
PlayerRef AISPACE_nearestNeighbour(const MatchPlayer& player)
{
    Cheapest<PlayerRef> nearest;
    for (const RegionEdge edge : AISPACE_regionWalkStart(Partition::combined, player))
        if (const PlayerRef other = ownerOf(Partition::combined, edge.neighbour))
            nearest.offer(
                other, MATCHMATH_octagonalDistance(PLAYER_getPosition(player), PLAYER_getPosition(*other)));
    return nearest.thing.value_or(nullptr);
}

RegionLink AISPACE_nearestTouchingMate(Partition partition, const MatchPlayer& first,
                                       const MatchPlayer& second)
{
    if (AISPACE_regionsTouch(partition, first, second))
        return {.direct = true};
    // Without a common edge, one player may link the two: he must be on the second player's team,
    // and his region must touch both. Of several, the one nearest to the first player wins; his
    // distance to the second is not weighed. If there is none, `between` is null.
    Cheapest<PlayerRef> nearest;
    for (const RegionEdge edge : AISPACE_regionWalkStart(partition, first))
        if (const PlayerRef mate = ownerOf(partition, edge.neighbour);
            mate && mate->team == second.team && AISPACE_regionsTouch(partition, *mate, second))
            nearest.offer(mate,
                          MATCHMATH_planarDistance(PLAYER_getPosition(first), PLAYER_getPosition(*mate)));
    return {.between = nearest.thing.value_or(nullptr)};
}

// The edges form a closed loop, so looking at the start of each covers every corner. The type of
// the cost comes from `costOf`, which lets a caller return a pair to break ties.
template<class CostOf>
static std::optional<Vector3> cheapestCorner(const MatchPlayer& player, CostOf costOf)
{
    Cheapest<Vector3, decltype(costOf(Vector3()))> best;
    for (const RegionEdge edge : AISPACE_regionWalkStart(Partition::combined, player))
        best.offer(AISPACE_toGround(edge.from), costOf(AISPACE_toGround(edge.from)));
    return best.thing;
}

// Squared distances have the same order as distances, so no root is needed.
static std::optional<Vector3> nearestCorner(const MatchPlayer& player, Vector3 point)
{
    return cheapestCorner(player,
                          [point](Vector3 corner) { return AI_dotXZ(corner - point, corner - point); });
}

// If two points lie on the opponents' goal line, takes the one nearer to the goal.
std::optional<Vector3> AISPACE_regionForwardPoint(const MatchPlayer& player)
{
    const int end = player.team->defendedEnd;
    // The depth is negated because the lowest cost wins, and the pair compares x only at equal
    // depth. With depths 90, 100 and 100 and x of 0, 20 and -5, the third corner wins.
    return cheapestCorner(player, [end](Vector3 corner)
                          { return std::pair(-FIELD_getDepth(end, corner.z), std::fabs(corner.x)); });
}

std::optional<Vector3> AISPACE_regionPointNearGoal(const MatchPlayer& player)
{
    return nearestCorner(player, match().pitch.goalCentres[player.team->opponent->defendedEnd]);
}

Vector3 AISPACE_regionPointNearPlayer(const MatchPlayer& player)
{
    const Vector3 position = PLAYER_getPosition(player);
    return nearestCorner(player, position).value_or(Vector3{position.x, 0, position.z});
}

// The line through the origin and the target has no ends, so the crossing may lie beyond the
// target. The region is the player's own even if the search starts from another origin. With
// `either`, the first crossing in the order of the edges is returned, not the nearest.
BoundaryPoint AISPACE_regionExit(const MatchPlayer& player, Vector3 target, const ExitSearch& search)
{
    using enum ExitSearch::Direction;
    const Vector3 from = search.origin.value_or(PLAYER_getPosition(player));
    const Vector3 way = target - from, normal{way.z, 0, -way.x};
    for (const RegionEdge edge : AISPACE_regionWalkStart(search.partition, player))
    {
        const Vector3 a = AISPACE_toGround(edge.from), b = AISPACE_toGround(edge.to);
        const float sideA = AI_dotXZ(a - from, normal), sideB = AI_dotXZ(b - from, normal);
        // Equal sides mean that the edge is parallel to the line or that the target is the origin;
        // going on would divide by zero. A product of 0 passes, so a line through a corner counts
        // as a crossing.
        if (edge.index == search.ignoredEdge || sideA == sideB || sideA * sideB > 0)
            continue;
        // With sides of 30 and -10 the crossing lies 30 / 40 = 0.75 of the way from a to b.
        const Vector3 crossing = AI_lerpPointTruncated(a, b, sideA / (sideA - sideB));
        const float forward = AI_dotXZ(crossing - from, way);
        if (search.direction == either || (search.direction == ahead ? forward >= 0 : forward <= 0))
            return {crossing, edge.index};
    }
    // The edge stays kVoronoiNone, which tells the caller that no crossing was found.
    return {{from.x, 0, from.z}};
}

// The result is a length along the opponents' goal line, not a fraction. Goalkeepers have no site
// in this partition, so they take no share from the outfield players.
float AISPACE_goalLineShare(const MatchPlayer& player, float width)
{
    const float goalLine = match().pitch.goalLineZ[player.team->opponent->defendedEnd];
    const auto isOnLine = [&](VoronoiPoint corner) { return std::fabs(float(corner.z) - goalLine) < 1; };
    // Clamping both ends cuts an edge to the window around x = 0. For a width of 40, an edge from
    // -30 to 10 counts as -20 to 10, which is 30, and one from 25 to 40 shrinks to 0.
    const auto inWindow = [&](VoronoiPoint corner)
    { return std::min(std::max(float(corner.x), -width / 2), width / 2); };
    float share = 0;
    for (const RegionEdge edge : AISPACE_regionWalkStart(Partition::combinedOutfield, player))
        if (edge.neighbour == kVoronoiNone && isOnLine(edge.from) && isOnLine(edge.to))
            share += std::fabs(inWindow(edge.to) - inWindow(edge.from));
    return share;
}
