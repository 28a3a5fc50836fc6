#include "match/rules/referee.h"

void REFEREE_startMatch() {}

void REFEREE_startPeriod() {}

void REFEREE_update() {}

void LINESMAN_update() {}

void RULES_onPossession(MatchPlayer&) {}
