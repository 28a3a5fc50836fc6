// Keeps what later lines tell of the goals, and calls penalties that go in.
#pragma once

#include "match/core/events.h"

// Before the goal is called (goal_call.h).
void COMMENTARY_onGoal(const GoalEvent& goal);
