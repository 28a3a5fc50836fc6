#include "match/flow/tracker.h"

void MATCHTRACK_reset() {}

void MATCHTRACK_update() {}
