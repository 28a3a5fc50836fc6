#include "match/rules/awards.h"

void RULES_setUpPracticeCorner() {}

void RULES_setUpPracticeFreeKick() {}
