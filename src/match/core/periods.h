// How many periods a match has, how long they are and what follows each.
#pragma once

#include "match/core/state.h"

TieMode MATCH_getTieMode();
void MATCH_setTieMode(TieMode mode);
// Fills the table of periods from the options.
void BESIM_setMatchLength();
// Makes the next period a penalty shoot-out.
void BESIM_addShootout();
// Tells whether the demo has played as many periods as it may.
bool DEMO_halflimitreached();
