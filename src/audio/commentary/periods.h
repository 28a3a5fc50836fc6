// Lines that frame the periods: before and at the kick-off, at half-time and at the whistle.
#pragma once

void COMMENTARY_onPeriodEnd();
bool COMMENTARY_sayPeriodStart(); // a timer
void COMMENTARY_onKickOff();
// Offers the score for slot 1, beside what is there already.
void COMMENTARY_offerScoreLine();
