// The ball's part in the match step: it moves along its path, or with the hand that holds it, and tells what
// happens on the way.
#pragma once

#include "match/ball/state.h"

void BALL_init(); // at match start
// The weather's constants and tables; again after a change of OPTIONS/WEATHER.
void BALL_setConditions();

void BALL_update(int frames);
// Places a held ball; false when nobody holds it.
bool BALL_stepHeld();
