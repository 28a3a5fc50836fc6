// What the buttons and the second stick do in each situation of the controlled player.
#pragma once

#include "match/control/controller.h"

// Chooses the control context of the player's controller for this frame.
void ASSIST_updateControlContext(MatchPlayer& player);
// Returns what a new press of this key starts in this context.
ButtonBinding CONTROL_dispatchBinding(ControlContext context, ButtonKey key, MatchPlayer& player);
// Plays the first touch in the direction in which the second stick was flicked.
void ASSIST_stickFlick(MatchPlayer& player);
