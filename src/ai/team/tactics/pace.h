// How fast and how eagerly a player goes to his place in the formation. Those far from the ball and near to
// their places take their time.
#pragma once

#include "ai/team/tactics/view.h"

float TACTICS_formationPace(const MatchPlayer& defender, Vector3 target);
float TACTICS_attackingPace(const MatchPlayer& attacker, Vector3 target);
float TACTICS_formationUrgency(const MatchPlayer& player, Vector3 target);

// Tells whether the player is between the ball and the goal while his target is well on the ball's other
// side, so that going there would take him out of the play. Never so for a central defender.
bool TACTICS_isTargetAcrossBall(const MatchPlayer& player, Vector3 target, const GoalEnd& goal);
