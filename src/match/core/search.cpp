/*
 * Finds players of one team, for the most part by walking through those on the pitch. The
 * nearest-searches share one loop, which drops whoever the filter passes over and keeps the
 * smallest measure; each hands it a function that measures one player. A search may find nobody,
 * so the result must be tested before it is dereferenced. The last function instead maps a list of
 * ids to slots in the team's whole array.
 */
#include "match/core/search.h"

#include "ai/player/tasks/tasks.h"
#include "geom2d/measure.h"
#include "match/core/actors.h"
#include "match/core/match.h"

#include <bitset>

static bool isPassedOver(const MatchPlayer& player, const Passing& passing)
{
    // kPlayerExcluded, the position and the exception apply regardless of the three switches. An
    // empty exception equals no player, since its number is -1.
    return player.flags & kPlayerExcluded || player.positionCode == passing.position ||
           passing.except == player || (passing.unavailable && player.flags & kPlayerUnavailable) ||
           (passing.controlled && player.controller) ||
           (passing.busy && (match().state.restartPlayer == player || AITASK_isOutOfPlay(player.task)));
}

// Whoever has the smallest measure; a measure below 0 rules a player out.
template<class Measure>
static NearestPlayer findNearest(int team, const Passing& passing, Measure measure)
{
    NearestPlayer nearest;
    for (const PlayerRef player : match().teams[team].onPitch())
    {
        if (isPassedOver(*player, passing))
            continue;
        const float distance = measure(*player);
        // The first usable player is taken whatever his distance, as the stored 0 means nothing
        // yet. Measures of 30, -1, 20 and 20 yield the third player.
        if (distance >= 0 && (!nearest || distance < nearest.distance))
            nearest = {player, distance};
    }
    return nearest;
}

NearestPlayer TEAM_findNearestPlayer(int team, Vector3 point, Passing passing)
{
    return findNearest(team, passing,
                       [&](const MatchPlayer& player)
                       { return MATCHMATH_planarDistance(PLAYER_getPosition(player), point); });
}

NearestPlayer TEAM_findNearestByMoveTarget(int team, Vector3 point, Passing passing)
{
    return findNearest(team, passing,
                       [&](const MatchPlayer& player)
                       { return MATCHMATH_planarDistance(ACTOR_of(player).getMoveTarget(), point); });
}

PlayerRef TEAM_findNearestInDepth(int team, float z, Passing passing)
{
    return findNearest(team, passing,
                       [&](const MatchPlayer& player)
                       { return std::fabs(PLAYER_getPosition(player).z - z); });
}

PlayerRef TEAM_findNearestInDepthExcept(int team, float z, Passing passing)
{
    // The filter is a copy, so the caller's stays unchanged. With players 5, 9 and 12 away in
    // depth, the first search bars the one at 5 and the second returns the one at 9.
    passing.except = TEAM_findNearestInDepth(team, z, passing);
    return TEAM_findNearestInDepth(team, z, passing);
}

NearestPlayer TEAM_findNearestOnGoalSide(int team, Vector3 point, Passing passing)
{
    const int end = match().teams[team].defendedEnd;
    return findNearest(team, passing,
                       [&](const MatchPlayer& player)
                       {
                           const Vector3 position = PLAYER_getPosition(player);
                           const float distance = MATCHMATH_planarDistance(position, point);
                           const float behind = position.z - match().ball.position.z;
                           // Either test is enough to keep the distance. End 1 lies towards +z:
                           // with the ball at z 100, its defender at z 300 counts from any
                           // distance, one at z 50 only within 96 units of the point.
                           return distance <= 96 || (end ? behind > 0 : behind < 0) ? distance : -1;
                       });
}

PlayerRef TEAM_findBestChaser(int team, Passing passing)
{
    const Vector3 ball = match().ball.position;
    const int end = match().teams[team].defendedEnd;
    const float fromGoal = MATCHMATH_heading(match().pitch.goalCentres[end], ball);
    return findNearest(team, passing,
                       [&](const MatchPlayer& player)
                       {
                           const float distance = MATCHMATH_planarDistance(PLAYER_getPosition(player), ball);
                           // Angles count in whole turns, so 0.16666667 is the sixth of a turn
                           // that makes 60 degrees.
                           const float turn = MATCHMATH_absWrapTurn(PLAYER_getFacing(player) - fromGoal);
                           return distance <= 96 || turn <= 0.16666667f ? distance : -1;
                       });
}

PlayerRef TEAM_getGoalkeeper(int team)
{
    for (const PlayerRef player : match().teams[team].onPitch())
        if (player->isKeeper())
            return player;
    return nullptr;
}

bool TEAM_hasFlaggedPlayer(int team)
{
    const MatchTeam& side = match().teams[team];
    if (match().state.isPractice() && side.humanControllers == 0)
        return false;
    return std::ranges::any_of(side.onPitch(),
                               [](PlayerRef player) { return player->flags & kPlayerNotInPlace; });
}

PlayerRef TEAM_findPlayerById(int team, int playerId)
{
    for (const PlayerRef player : match().teams[team].onPitch())
        if (player->id == playerId)
            return player;
    return nullptr;
}

std::array<int, MatchTeam::kPlayers> TEAM_findSlots(int team,
                                                    const std::array<int, MatchTeam::kPlayers>& playerIds)
{
    constexpr int kNone = -1;
    const auto& players = match().teams[team].players;
    std::array<int, MatchTeam::kPlayers> slots;
    std::bitset<MatchTeam::kPlayers> taken;
    // All ids are matched before any gap is filled; otherwise a replaced player could be given a
    // slot that a later id still holds. If the slots hold 7, 9, 4 and the ids are 4, 5, 7, this
    // gives 2, none, 0, and then 5 gets slot 1.
    for (std::size_t i = 0; i < slots.size(); i++)
    {
        slots[i] = kNone;
        for (std::size_t slot = 0; slot < players.size() && slots[i] == kNone; slot++)
            if (!taken[slot] && players[slot]->id == playerIds[i])
            {
                slots[i] = int(slot);
                taken[slot] = true;
            }
    }
    int freeSlot = 0;
    for (int& slot : slots)
        if (slot == kNone)
        {
            // Cannot run past the end: there are as many unmatched entries as untaken slots.
            while (taken[std::size_t(freeSlot)])
                freeSlot++;
            slot = freeSlot++;
        }
    return slots;
}
