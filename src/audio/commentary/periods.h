// Lines that frame the periods: before and at the kick-off, at half-time and at the whistle.
#pragma once

#include "audio/commentary/phrases.h"

void COMMENTARY_onPeriodEnd();
bool COMMENTARY_sayPeriodStart(); // a timer
void COMMENTARY_onKickOff();
// Offers the score for slot 1, beside what is there already, and returns the phrase.
PhraseName COMMENTARY_offerScoreLine();
