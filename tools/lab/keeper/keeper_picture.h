// The picture of `lab keeper`.
#pragma once

#include "lab/keeper/goal_drill.h"

namespace Lab
{

// Draws the keeper's place by the ball's, the goal mouth by outcome, and film strips of six saves. With
// names, the strips show instead the first shot, cross or distribution whose move has each of them in its
// name. Returns false, with a message, if there is none or the file cannot be written.
bool drawKeeper(GoalDrill& drill, const std::string& file, std::vector<std::string> names);

} // namespace Lab
