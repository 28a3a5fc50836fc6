// The goal itself: the call when the ball goes in, and the analysis while the replay runs.
#pragma once

#include "match/core/events.h"

void COMMENTARY_onGoalScored(const GoalEvent& goal); // after COMMENTARY_onGoal (goal_record.h)
void COMMENTARY_onGoalReplayed();
void COMMENTARY_onReplayDrawing(); // the replay points something out
