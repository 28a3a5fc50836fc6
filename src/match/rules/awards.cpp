#include "match/rules/awards.h"

void RULES_setUpPracticeFreeKick() {}
