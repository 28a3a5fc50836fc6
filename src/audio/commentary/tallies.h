// Counts the attempts on goal of each player in three counters, by how they ended: A counts the goals, B the
// misses and C the shots that were saved.
#pragma once

#include "audio/commentary/state.h"

void COMMENTARY_countPlayerA(const MatchPlayer& player); // not for own goals
void COMMENTARY_countPlayerB(const MatchPlayer& player);
void COMMENTARY_countPlayerC(const MatchPlayer& player);
// All attempts of a player or of a team, and a team's misses.
int COMMENTARY_getPlayerChances(const MatchPlayer& player);
int COMMENTARY_getTeamChances(int team);
int COMMENTARY_getTeamCounterB(int team);

PlayerTally& COMMENTARY_tallyOf(const MatchPlayer& player);
inline TeamTally& COMMENTARY_tallyOf(const MatchTeam& team)
{
    return commentary().tallies[std::size_t(team.index)];
}
