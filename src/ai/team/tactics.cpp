/*
 * Definitions with empty bodies: calling any of them changes nothing.
 */
#include "ai/team/tactics.h"

void TACTICS_reset() {}

void TACTICS_initForMatch() {}

void TACTICS_update() {}

void TACTICS_roleBehaviour(MatchPlayer&) {}

void TEAM_updateManagement() {}
