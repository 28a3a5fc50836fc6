// A goalkeeper's interceptions of a loose ball: crosses, through balls and slow shots. The planner fits one
// of his free saves to the ball's predicted path; Task::keeperSave runs him to its take-off point and starts
// it.
#pragma once

#include "match/core/player.h"

// Arms the earliest interception of the ball's path, if there is one (SavePlan::interceptArmed).
void GOALIE_planInterception(MatchPlayer& keeper);
