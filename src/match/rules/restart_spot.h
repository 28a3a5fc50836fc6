// Where the ball is placed for each kind of restart.
#pragma once

#include "match/core/state.h"

// Returns the spot for this restart by the restart team, from the ball's out point or the recorded foul.
Vector3 RULES_computeRestartSpot(PlayState restart);
// As above, but a free kick stays where the foul was, clear of the lines. Used when a practice begins.
Vector3 REFEREE_findRestartPosition(PlayState restart);
