// Keeps what later lines tell of the goals, and calls penalties that go in.
#pragma once

#include "match/core/events.h"

// Before the goal is called (goal_call.h).
void COMMENTARY_onGoal(const GoalEvent& goal);

// Whether a penalty went in, by itself or off an opponent. A goal from its rebound is one like any other.
bool COMMENTARY_isPenaltyGoal(const GoalEvent& goal);
