// Starts, runs and ends sniper mode, and plays its kicks. The human on the ball is offered three team-mates
// (sniper.h), cycles through them with the sniper button, and may steer the selected one with the second
// stick.
#pragma once

#include "match/core/player.h"

// The sniper button: starts the mode, selects the next candidate, or ends the mode once a run was steered.
void ASSIST_sniperModeAction(MatchPlayer& player);
void SNIPER_start(MatchPlayer& player);
void SNIPER_cycleOrEnd();
void SNIPER_end();
// Steers and marks the candidates, or ends the mode when the ball has changed hands. Runs once a step.
void SNIPER_update();

// Play a ground pass, or a high one, to the selected candidate: ahead of him if he is running forward.
void SNIPER_pass(MatchPlayer& passer);
void SNIPER_lob(MatchPlayer& passer);
