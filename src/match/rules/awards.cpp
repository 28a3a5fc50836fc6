#include "match/rules/awards.h"

// Stand-in: waits for the rules.
void RULES_setUpPracticeCorner(bool) {}

// Stand-in: waits for the rules.
void RULES_setUpPracticeFreeKick(bool) {}
