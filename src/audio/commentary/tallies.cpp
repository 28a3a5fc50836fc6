#include "audio/commentary/tallies.h"

#include "match/ball/predict.h"

PlayerTally& COMMENTARY_tallyOf(const MatchPlayer& player)
{
    return COMMENTARY_tallyOf(*player.team).players[player.sheetIndex];
}

void COMMENTARY_countPlayerA(const MatchPlayer& player)
{
    if (!match().state.ownGoalPlayer)
        COMMENTARY_tallyOf(player).goals++;
}

// If the ball is about to enter the goal, the attempt is counted as a goal instead.
void COMMENTARY_countPlayerB(const MatchPlayer& player)
{
    if (!BALL_isSecondPathMarkValid())
        COMMENTARY_tallyOf(player).misses++;
}

void COMMENTARY_countPlayerC(const MatchPlayer& player)
{
    if (!BALL_isSecondPathMarkValid())
        COMMENTARY_tallyOf(player).saved++;
}

int COMMENTARY_getPlayerChances(const MatchPlayer& player)
{
    return COMMENTARY_tallyOf(player).attempts();
}

int COMMENTARY_getTeamChances(int team)
{
    int sum = 0;
    for (const PlayerTally& player : commentary().tallies[team].players)
        sum += player.attempts();
    return sum;
}

int COMMENTARY_getTeamCounterB(int team)
{
    int sum = 0;
    for (const PlayerTally& player : commentary().tallies[team].players)
        sum += player.misses;
    return sum;
}
