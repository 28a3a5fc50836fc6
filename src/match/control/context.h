// Chooses, in every frame, the situation of a controlled player that decides what his buttons do.
#pragma once

#include "match/control/controller.h"

// Returns the player's context. It also records a call for the goalkeeper to come out, and the team-mate whom
// the stick points at (MatchState::preferredReceiver).
ControlContext ASSIST_chooseControlContext(const MatchPlayer& player);
// Stores the context in the player's controller, and abandons the button actions that do not outlast the
// change.
void ASSIST_updateControlContext(MatchPlayer& player);
