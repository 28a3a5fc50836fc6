// The plan of a side: which role everybody plays, and where he goes for it.
#pragma once

#include "match/core/player.h"

void TACTICS_reset();
void TACTICS_initForMatch();
void TACTICS_update(); // in open play, once a step
void TACTICS_roleBehaviour(MatchPlayer& player);
void TEAM_updateManagement(); // substitutions and changes of the plan
