// How many periods a match has, how long they are and what follows each.
#pragma once

#include "match/core/state.h"

void BESIM_setMatchLength(); // from the options
void BESIM_addShootout();    // the next period decides by penalties
// Tells whether the demo has played as many periods as it may.
bool DEMO_halflimitreached();
