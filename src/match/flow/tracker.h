// Follows the course of the match for everybody who tells about it: who threatens, who struggles, who was
// best.
#pragma once

#include "match/core/refs.h"

void MATCHTRACK_reset();
void MATCHTRACK_update();
PlayerRef MATCHTRACK_getBestPlayer();
