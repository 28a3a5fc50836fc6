// The match's clock and the state of play: what the rules keep while the ball is in play.
#pragma once

#include "match/core/state.h"

void RULES_updateFrame(); // once a step

// The one way to change the state of play. `team` restarts.
void RULES_setPlayState(int team, PlayState state);
// Stops play and the clock's count of playing time until the team takes this restart.
void RULES_stopPlay(int team, PlayState restart);
void RULES_advanceClock(int frames);
