#include "audio/commentary/periods.h"

// These lines are still to be written.
void COMMENTARY_onPeriodEnd() {}
bool COMMENTARY_sayPeriodStart()
{
    return true;
}
void COMMENTARY_onKickOff() {}
void COMMENTARY_offerScoreLine() {}
