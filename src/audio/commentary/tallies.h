// Counts the attempts on goal of each player, by how they ended.
#pragma once

#include "audio/commentary/state.h"

void COMMENTARY_countPlayerA(const MatchPlayer& player); // a goal; own goals do not count
void COMMENTARY_countPlayerB(const MatchPlayer& player); // a miss
void COMMENTARY_countPlayerC(const MatchPlayer& player); // a shot that was saved
int COMMENTARY_getPlayerChances(const MatchPlayer& player);
int COMMENTARY_getTeamChances(int team);
int COMMENTARY_getTeamCounterB(int team);

PlayerTally& COMMENTARY_tallyOf(const MatchPlayer& player);
inline TeamTally& COMMENTARY_tallyOf(const MatchTeam& team)
{
    return commentary().tallies[std::size_t(team.index)];
}
