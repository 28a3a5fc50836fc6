#include "audio/commentary/goal_call.h"

// These lines are still to be written.
void COMMENTARY_onGoalScored(const GoalEvent&) {}
void COMMENTARY_onGoalReplayed() {}
void COMMENTARY_onReplayDrawing() {}
