// The life cycle of the two teams: created from the team sheets, placed for every period and updated in every
// step.
#pragma once

#include "match/core/actors.h"
#include "match/core/team.h"

// Clears the 22 players and assigns them to their teams.
void PLAYER_initAll();
// At match entry: gives the players the ids and positions of the starting eleven, so that their looks can
// load.
void TEAM_nameStarters(MatchTeam& team);

void TEAM_setUpSituation(int team);
void TEAM_initForPeriod(MatchTeam& team, int defendedEnd);

// The per-team stages of the match step.
void TEAM_updatePlayerPhysics(MatchTeam& team);
void TEAM_updateRoleBehaviour(MatchTeam& team);
void TEAM_updatePlayers(MatchTeam& team);
