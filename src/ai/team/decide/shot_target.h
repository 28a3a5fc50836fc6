// The record of the shot that is being planned (Match::decision.shotTarget), and two questions about shots
// that the reception task, the shot kick and the goalkeeper share.
#pragma once

#include "match/core/player.h"

void CPUAI_setShotTarget(const MatchPlayer& shooter, float runSpeed, float direction, int touchCount,
                         float loft);
// Tells whether the receiver should run at the ball instead of waiting for it: its flight is no higher than
// `heightLimit`, or an opponent is going to meet it before it gets to him.
bool CPUAI_shotWindowOpen(const MatchPlayer& receiver, float heightLimit);
// Tells whether a computer player near the goal places his shot low. Draws a random number each time.
bool CPUAI_isCloseRangeChance(const MatchPlayer& player);
