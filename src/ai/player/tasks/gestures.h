// What gives players life around stoppages and runs: reactions to a goal or a whistle
// (Task::stoppageGesture), a pause of random length (Task::randomPause), and the arm that a runner raises to
// call for the ball.
#pragma once

#include "match/core/player.h"

// Raises the runner's arm for a second if his team has the ball. Both are timed callbacks.
void MOVEGROUP_armUpForRun(MatchPlayer& player);
void MOVEGROUP_armDown(MatchPlayer& player);
