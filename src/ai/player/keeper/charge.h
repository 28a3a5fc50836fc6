// When a goalkeeper leaves his line for an opponent. The task in which he does so, Task::keeperCharge, ends
// in a strip, a slide, a pick-up or an interception, or when the danger has passed.
#pragma once

#include "ai/player/keeper/placement.h"

// Tells whether he should come out for a threat with a player. `scale` sizes the boxes and the range.
bool GOALIE_shouldCharge(const MatchPlayer& keeper, const KeeperThreat& threat, float scale);
