#include "audio/commentary/fouls.h"

// These lines are still to be written.
void COMMENTARY_sayFoulCall() {}
void COMMENTARY_sayCardAfterFoul() {}
void COMMENTARY_sayCardLine() {}
void COMMENTARY_sayRedCardLine() {}
bool COMMENTARY_sayAdvantage()
{
    return true;
}
