#include "match/rules/shootout.h"

void RULES_startPenaltyShootout() {}
