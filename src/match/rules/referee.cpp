#include "match/rules/referee.h"

// Stand-in: waits for the officials.
void REFEREE_setBehaviour(RefereeBehaviour) {}

// Stand-in: waits for the officials.
void REFEREE_startMatch() {}

// Stand-in: waits for the officials.
void REFEREE_startPeriod() {}

// Stand-in: waits for the officials.
void REFEREE_update() {}

// Stand-in: waits for the officials.
void LINESMAN_update() {}

// Stand-in: waits for the officials.
void RULES_onPossession(MatchPlayer&) {}
