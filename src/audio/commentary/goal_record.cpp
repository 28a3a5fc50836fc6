#include "audio/commentary/goal_record.h"

// These lines are still to be written.
void COMMENTARY_onGoal(const GoalEvent&) {}
