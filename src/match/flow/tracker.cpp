#include "match/flow/tracker.h"

void MATCHTRACK_reset() {}

void MATCHTRACK_update() {}

PlayerRef MATCHTRACK_getBestPlayer()
{
    return nullptr;
}
