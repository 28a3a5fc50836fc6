// Facts about a team that are recomputed in every step: who chases the ball, who stands deepest, and whether
// the team is attacking.
#pragma once

#include "match/core/player.h"
#include "match/core/team.h"

void TEAM_updateState(MatchTeam& team);
void TEAM_updateDeepestDefenders(); // of both teams, between two steps

bool TEAM_computeAttackState(const MatchTeam& team);
// Returns the ball's holder if he is in this team, or else the player best placed to get the ball.
PlayerRef TEAM_getFocusPlayer(int team);

bool TEAM_isInTeam0Half(float z);
