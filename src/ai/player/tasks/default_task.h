// Returns players whose task has lost its purpose to their ordinary positioning.
#pragma once

#include "match/core/player.h"

// Runs once a step for every outfield player with the flag kPlayerTakesDefaultTask.
void PLAYER_chooseDefaultTask(MatchPlayer& player);
