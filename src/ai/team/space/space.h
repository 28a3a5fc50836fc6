// What a player's part of the pitch tells: who is responsible for a spot, who his neighbours are, how far he
// can go before somebody else is nearer. Unless a partition is named, it is that of all 22.
#pragma once

#include "ai/team/space/partition.h"
#include "ai/team/space/regions.h"

RegionWalk AISPACE_regionWalkStart(Partition partition, const MatchPlayer& player); // round his region

PlayerRef AISPACE_ownerAt(int side, Vector3 point);         // among that side; any other number: among both
PlayerRef AISPACE_ownerAtPlayer(const MatchPlayer& player); // the opponent for his spot, else the nearest

// Neighbours.
bool AISPACE_regionsTouch(Partition partition, const MatchPlayer& player, const MatchPlayer& other);
PlayerRef AISPACE_nearestNeighbour(const MatchPlayer& player);
struct RegionLink
{
    bool direct = false; // their regions touch
    PlayerRef between;   // else: of the second one's side, touches both, and is nearest to the first
};
RegionLink AISPACE_nearestTouchingMate(Partition partition, const MatchPlayer& first,
                                       const MatchPlayer& second);

// Corners of his region; nothing while he has none.
std::optional<Vector3> AISPACE_regionForwardPoint(const MatchPlayer& player);  // farthest from his goal line
std::optional<Vector3> AISPACE_regionPointNearGoal(const MatchPlayer& player); // nearest to the other goal
Vector3 AISPACE_regionPointNearPlayer(const MatchPlayer& player);              // where he stands, without one

// Where the line to the target crosses the border of his region. Its origin, and no edge, when it does not.
struct ExitSearch
{
    enum class Direction
    {
        ahead,
        behind,
        either
    };
    Direction direction = Direction::ahead;
    std::optional<Vector3> origin; // else he himself
    VoronoiIndex ignoredEdge = kVoronoiNone;
    Partition partition = Partition::combined;
};
BoundaryPoint AISPACE_regionExit(const MatchPlayer& player, Vector3 target, const ExitSearch& search = {});

// How much of the other goal line is his, of a window that wide round the goal's middle. Keepers are left
// out: it would nearly all be theirs.
float AISPACE_goalLineShare(const MatchPlayer& player, float width);
