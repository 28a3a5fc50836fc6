// The referee and his linesmen.
#pragma once

#include "match/core/player.h"
#include "match/rules/state.h"

void REFEREE_startMatch();
void REFEREE_startPeriod();
void REFEREE_setBehaviour(RefereeBehaviour behaviour);
void REFEREE_update();
void LINESMAN_update();
void RULES_onPossession(MatchPlayer& player); // judges offside when somebody reaches the ball
