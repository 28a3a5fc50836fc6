// Queries on the players' regions of the pitch: who is responsible for a spot, who a player's neighbours are,
// and how far he can go before another player is nearer. Unless a partition is named, they use that of all 22
// players.
#pragma once

#include "ai/team/space/partition.h"
#include "ai/team/space/regions.h"

RegionWalk AISPACE_regionWalkStart(Partition partition,
                                   const MatchPlayer& player); // iterates over the edges of his region

// Returns the player of team `side` whose region contains the point. Any side other than 0 or 1 means both
// teams.
PlayerRef AISPACE_ownerAt(int side, Vector3 point);
// Returns the opponent whose region the player stands in, or else the nearest opponent.
PlayerRef AISPACE_ownerAtPlayer(const MatchPlayer& player);

// Neighbours.
bool AISPACE_regionsTouch(Partition partition, const MatchPlayer& player, const MatchPlayer& other);
PlayerRef AISPACE_nearestNeighbour(const MatchPlayer& player);
struct RegionLink
{
    bool direct = false; // their regions touch
    PlayerRef between;   // otherwise the team-mate of `second` who borders both and is nearest to `first`
};
RegionLink AISPACE_nearestTouchingMate(Partition partition, const MatchPlayer& first,
                                       const MatchPlayer& second);

// These return a corner of the player's region, or nothing if he has no region: the one farthest from his own
// goal line, and the one nearest to the opponents' goal.
std::optional<Vector3> AISPACE_regionForwardPoint(const MatchPlayer& player);
std::optional<Vector3> AISPACE_regionPointNearGoal(const MatchPlayer& player);
// Returns the corner nearest to the player, or his own position if he has no region.
Vector3 AISPACE_regionPointNearPlayer(const MatchPlayer& player);

// Options for AISPACE_regionExit, which returns where the line from the origin to the target crosses the
// border of the player's region. If it does not, the result is the origin, without an edge.
struct ExitSearch
{
    enum class Direction
    {
        ahead,
        behind,
        either
    };
    Direction direction = Direction::ahead;
    std::optional<Vector3> origin; // the player's position by default
    VoronoiIndex ignoredEdge = kVoronoiNone;
    Partition partition = Partition::combined;
};
BoundaryPoint AISPACE_regionExit(const MatchPlayer& player, Vector3 target, const ExitSearch& search = {});

// Returns the length of the opponents' goal line that belongs to the player's region, within a window of this
// width centred on the goal. Goalkeepers are left out of the partition, because they would own nearly all of
// it.
float AISPACE_goalLineShare(const MatchPlayer& player, float width);
