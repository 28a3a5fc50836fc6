// How tackles report to the referee, the statistics and the commentary.
#pragma once

#include "match/core/player.h"

// Reports that the player has taken the ball into his hands.
void AI_postKeeperCatch(const MatchPlayer& player);
