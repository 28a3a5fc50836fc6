// Who of a team plays where, and who has left the pitch.
#pragma once

#include "ai/team/formation/formation_file.h"
#include "match/core/player.h"
#include "match/core/team.h"

int LINEUP_positionMismatchCost(int a, int b); // of two positions on the pitch; 0 for the same
// The team plays the formation, or the smaller one that fits it, everybody near to his own position.
void LINEUP_assignPositions(const FormationData& formation, MatchTeam& team);
void LINEUP_assignTeamToFormation(MatchTeam& team); // its sheet's
// The others close up. False when too few are left to play on.
bool LINEUP_removePlayer(MatchTeam& team, MatchPlayer& player);
