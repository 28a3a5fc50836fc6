// What a team knows of itself in every step: who chases the ball, who stands deepest, whether it attacks.
#pragma once

#include "match/core/player.h"
#include "match/core/team.h"

void TEAM_updateState(MatchTeam& team);
void TEAM_updateDeepestDefenders(); // of both teams, between two steps

bool TEAM_computeAttackState(const MatchTeam& team);
// The holder when he is theirs, else who is best placed to get the ball.
PlayerRef TEAM_getFocusPlayer(int team);

bool TEAM_isInTeam0Half(float z);
