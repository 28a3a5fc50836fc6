// Speaks before and at the kick-off, at half-time, and when periods end.
#pragma once

#include "audio/commentary/phrases.h"

void COMMENTARY_onPeriodEnd();
bool COMMENTARY_sayPeriodStart(); // called by a timer
void COMMENTARY_onKickOff();
// Offers the phrase with the score for slot 1, in addition to those that it has, and returns it.
PhraseName COMMENTARY_offerScoreLine();
