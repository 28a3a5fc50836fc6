// Speaks when the ball enters the goal, and while the goal's replay is shown.
#pragma once

#include "audio/commentary/phrases.h"
#include "match/core/events.h"

void COMMENTARY_onGoalScored(const GoalEvent& goal); // call it after COMMENTARY_onGoal() (goal_record.h)
void COMMENTARY_onGoalReplayed();
void COMMENTARY_onReplayDrawing(); // called when drawings on the replay point something out

// Says what a goal at this time means. `firstHalf` is the first of three consecutive phrases: for the first
// half, for the second half, and for the last part of the second half.
void COMMENTARY_sayGoalReaction(PhraseName firstHalf);
// The same for own goals and penalties. Their phrases begin with `farBehind` and are ordered by the lead of
// the scorer's side after the goal: far behind, one behind, level, one ahead, far ahead.
void COMMENTARY_sayGoalReaction(PhraseName farBehind, int lead);
