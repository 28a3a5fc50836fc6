#include "ai/team/formation.h"

void FORMATION_initForMatch() {}

void FORMATION_refreshTeams() {}

void FORMATION_buildSlots(PlayState, bool) {}
