// The match clock and the state of play. One clock second is 50 frames.
#pragma once

#include "match/core/state.h"

// The rules' part of the match step: advances the clock, and runs the referee's behaviour and his movement.
void RULES_updateFrame();

// Changes the state of play and gives both teams their tasks for it. `team` takes the restart.
void RULES_setPlayState(int team, PlayState state);
// Stops play, and counts the time as a stoppage, until the team takes this restart.
void RULES_stopPlay(int team, PlayState restart);
// Counts playing time and added time, and posts GameEvent::periodOver in every step once the time is up.
void RULES_advanceClock(int frames);
