// The goal itself: the call when the ball goes in, and the analysis while the replay runs.
#pragma once

#include "audio/commentary/phrases.h"
#include "match/core/events.h"

void COMMENTARY_onGoalScored(const GoalEvent& goal); // after COMMENTARY_onGoal (goal_record.h)
void COMMENTARY_onGoalReplayed();
void COMMENTARY_onReplayDrawing(); // the replay points something out

// Says what a goal means at this time. `firstHalf` is the first of three phrases: for the first half, for the
// second, and for the last part of the second.
void COMMENTARY_sayGoalReaction(PhraseName firstHalf);
// The same for own goals and penalties, whose phrases begin with `farBehind` and are listed by the lead that
// the scorer's side has after the goal: far behind, one behind, level, one ahead, far ahead.
void COMMENTARY_sayGoalReaction(PhraseName farBehind, int lead);
