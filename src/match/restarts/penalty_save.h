// The goalkeeper who faces a penalty (Task::restartWait). His dive is looked up from where he goes, where the
// taker aims and how well he strikes. The ball is then kicked to the very point where that move meets or
// misses it.
#pragma once

#include "match/core/player.h"

// Starts the dive as the taker starts his run-up, and sets the ball's target in the match's PenaltyState.
// Without a keeper it sets the target alone.
void PENALTY_startSave(PlayerRef keeper);
