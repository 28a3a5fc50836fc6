// What a press of each button starts in each control context (context.h). The README lists the same for
// players.
#pragma once

#include "match/control/controller.h"

// Returns what a new press of this key starts for a controlled player; no handler if it starts nothing.
ButtonBinding CONTROL_dispatchBinding(ControlContext context, ButtonKey key, MatchPlayer& player);
