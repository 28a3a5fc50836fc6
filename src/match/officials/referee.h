// The referee carries every stoppage through. The rules (match/rules/) decide what has happened and start one
// of his behaviours, which then runs once a step: it waits, whistles, shows a card or sets up the restart.
#pragma once

#include "match/rules/state.h"

void REFEREE_startMatch();
void REFEREE_startPeriod();

// Replaces the running behaviour and runs the new one's first step at once.
void REFEREE_setBehaviour(RefereeBehaviour behaviour);
void REFEREE_runBehaviour(int frames);

// For the behaviours themselves. One that posts an event as it ends must end first, since a listener may
// start the next behaviour.
void REFEREE_nextStep();
void REFEREE_endBehaviour();

// Tells whether the whistle that ends the period is about to be blown.
bool REFEREE_isAboutToWhistle();
