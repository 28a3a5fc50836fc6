// Counts each player's attempts on goal by how they ended: counter A is for goals, B for misses, and C for
// shots that were saved.
#pragma once

#include "audio/commentary/state.h"

void COMMENTARY_countPlayerA(const MatchPlayer& player); // isn't called for own goals
void COMMENTARY_countPlayerB(const MatchPlayer& player);
void COMMENTARY_countPlayerC(const MatchPlayer& player);
// Return all attempts of a player, all attempts of a team, and a team's misses.
int COMMENTARY_getPlayerChances(const MatchPlayer& player);
int COMMENTARY_getTeamChances(int team);
int COMMENTARY_getTeamCounterB(int team);

struct CardCount
{
    int booked = 0, secondYellows = 0, sentOff = 0; // a second yellow card counts as the last two only
};
// Returns the cards that the team has been shown, also those shown late because advantage was played.
CardCount COMMENTARY_countCards(int team);

PlayerTally& COMMENTARY_tallyOf(const MatchPlayer& player);
inline TeamTally& COMMENTARY_tallyOf(const MatchTeam& team)
{
    return commentary().tallies[team.index];
}
