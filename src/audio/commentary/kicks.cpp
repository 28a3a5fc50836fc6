#include "audio/commentary/kicks.h"

// These lines are still to be written.
void COMMENTARY_onKick(const PlayEvent&) {}
bool COMMENTARY_followUpKick()
{
    return true;
}
void COMMENTARY_onDeflection(DeflectionKind, PlayerRef) {}
