// Where the referee runs: on a diagonal beside the ball in open play, and to a fixed place for each restart.
#pragma once

#include "match/core/state.h"

// Follows the play and faces the ball. Called once a step.
void REFEREE_update();

// Sends him to his place for this restart or state of play.
void REFEREE_setRestartTarget(PlayState state);
// Puts him there at once.
void REFEREE_jumpToTarget();
