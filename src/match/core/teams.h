// The two teams from match entry to its end: made from the team sheets, placed for every period, moved on in
// every step.
#pragma once

#include "match/core/actors.h"
#include "match/core/team.h"

// Clears the 22 players and assigns them to their teams.
void PLAYER_initAll();

void TEAM_setUpSituation(int team);
void TEAM_initForPeriod(MatchTeam& team, int defendedEnd);

// The parts of the match step that go through a team.
void TEAM_updatePlayerPhysics(MatchTeam& team);
void TEAM_updateRoleBehaviour(MatchTeam& team);
void TEAM_updatePlayers(MatchTeam& team);
