#include "match/flow/tracker.h"

// Stand-in: waits for the situation tracker.
void MATCHTRACK_reset() {}

// Stand-in: waits for the situation tracker.
void MATCHTRACK_update() {}

// Stand-in: waits for the situation tracker.
PlayerRef MATCHTRACK_getBestPlayer()
{
    return nullptr;
}
