// The ball's part of the match step: it advances along its precomputed path, or moves with the hand that
// holds it, and posts events for what happens on the way.
#pragma once

#include "match/ball/state.h"

void BALL_init(); // at match start
// Loads the constants and tables for the weather. Call it again when OPTIONS/WEATHER changes.
void BALL_setConditions();

void BALL_update(int frames);
// Moves a held ball to the hand that holds it. Returns false if nobody holds the ball.
bool BALL_stepHeld();
