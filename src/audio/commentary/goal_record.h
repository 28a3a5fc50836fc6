// Records facts about goals for later lines, and speaks about scored penalties.
#pragma once

#include "match/core/events.h"

// Must be called before COMMENTARY_onGoalScored() (goal_call.h).
void COMMENTARY_onGoal(const GoalEvent& goal);

// Returns whether a penalty went in, directly or off an opponent. A goal from its rebound counts as an
// ordinary one.
bool COMMENTARY_isPenaltyGoal(const GoalEvent& goal);
