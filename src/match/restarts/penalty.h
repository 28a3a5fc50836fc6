// The taker of a penalty or a shoot-out kick (Task::penaltyKick, Task::shootoutKick). He chooses a corner and
// runs up; the keeper's dive (penalty_save.h) then decides where exactly the ball goes.
#pragma once

#include "match/core/player.h"
#include "match/restarts/penalty_state.h"

// Returns the corner at which a person aims, or the middle if he points straight up or down. Returns nothing
// unless the stick is pushed at least half way, or was until just now.
std::optional<PenaltyDirection> CONTROL_getThrowDirection(const MatchPlayer& player);
// Returns how well the taker strikes the ball: by the power gauge for a human, by chance for the computer.
PenaltyOutcome PENALTY_chooseOutcome(const MatchPlayer& taker, PlayerRef keeper);
// Tells whether the kick may decide the match.
bool PENALTY_isTense(const MatchPlayer& taker);
