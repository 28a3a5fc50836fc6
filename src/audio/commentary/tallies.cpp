#include "audio/commentary/tallies.h"

#include "match/ball/predict.h"
#include "match/core/match.h"
#include "match/statistics/statistics.h"

CardCount COMMENTARY_countCards(int team)
{
    CardCount count;
    const auto& log = match().statistics.bookings;
    for (const BookingEntry& entry : std::span(log.entries).first(log.count))
        if (entry.team == team)
        {
            // A second yellow card has two entries, of which the later one takes the earlier one back here.
            count.booked += entry.secondYellow ? -1 : 1;
            count.secondYellows += entry.secondYellow;
            count.sentOff += entry.red;
        }
    return count;
}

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
