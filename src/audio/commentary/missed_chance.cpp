#include "audio/commentary/missed_chance.h"

// These lines are still to be written.
bool COMMENTARY_sayBallOutAfterShot()
{
    return false;
}
void COMMENTARY_composeMissedChance(const MatchPlayer&) {}
void COMMENTARY_offerMissLine(PlayerRef) {}
void COMMENTARY_sayShootoutMiss() {}
