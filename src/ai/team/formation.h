// Where everybody stands when nothing else moves him.
#pragma once

#include "match/core/state.h"

void FORMATION_initForMatch();
void FORMATION_refreshTeams(); // after a change of ends
void FORMATION_buildSlots(PlayState state, bool force);
