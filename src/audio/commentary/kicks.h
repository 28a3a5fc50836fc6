// Remembers every kick, and speaks of headers, clearances and blocks.
#pragma once

#include "match/core/events.h"

void COMMENTARY_onKick(const PlayEvent& kick);
bool COMMENTARY_followUpKick(); // the pending follow-up (director.h), when the ball's flight is known

enum class DeflectionKind
{
    touched, // in any way
    stopped  // a shot that was on its way into the goal
};
void COMMENTARY_onDeflection(DeflectionKind kind, PlayerRef player);
