// What a team knows of itself in every step: who chases the ball, who stands deepest, whether it attacks.
#pragma once

#include "match/core/player.h"
#include "match/core/team.h"

#include <optional>

void TEAM_updateState(MatchTeam& team);
void TEAM_updateDeepestDefenders(); // of both teams, between two steps

bool TEAM_computeAttackState(const MatchTeam& team);
// The holder when he is theirs, else who is best placed to get the ball.
PlayerRef TEAM_getFocusPlayer(int team);

// How far forward the team may go without being offside. Nothing when the opponents have no outfield player.
std::optional<float> TEAM_getOffsideLine(const MatchTeam& team);
std::optional<float> TEAM_getDefensiveLine(const MatchTeam& team); // the same without regard to the ball
bool TEAM_isInTeam0Half(float z);
