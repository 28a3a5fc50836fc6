#include "match/rules/shootout.h"

// Stand-in: waits for the rules.
void RULES_startPenaltyShootout() {}
