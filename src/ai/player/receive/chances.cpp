/*
 * Judges whether a player is through on goal by comparing his distance to the goal he attacks with
 * that of the nearest opponent. Both queries share one test and differ only in the position that
 * it ignores.
 */
#include "ai/player/receive/chances.h"

#include "geom2d/measure.h"
#include "match/core/actors.h"
#include "match/core/match.h"
#include "match/core/search.h"

static bool isNearestToGoal(const MatchPlayer& player, int ignoredPosition)
{
    const PlayerRef possessor = match().ball.possessor;
    const Vector3 position = PLAYER_getPosition(player);
    const int end = player.team->defendedEnd;
    if ((possessor && possessor != player) || FIELD_isInHalf(end, position.z))
        return false;
    const Vector3 goal = match().pitch.goalCentres[1 - end];
    const NearestPlayer defender = TEAM_findNearestPlayer(
        player.team->opponent->index, goal, {.position = ignoredPosition, .unavailable = false});
    // With no opponent to compare he counts as nearest, and an equal distance is enough.
    return !defender || MATCHMATH_octagonalDistance(position, goal) <= defender.distance;
}

bool AI_isInScoringRange(const MatchPlayer& player)
{
    return isNearestToGoal(player, kKeeperPosition);
}

bool AI_isInShootingHalf(const MatchPlayer& player)
{
    return isNearestToGoal(player, kNoPosition);
}
