// Records every kick, and speaks about headers, clearances and blocks.
#pragma once

#include "match/core/events.h"

void COMMENTARY_onKick(const PlayEvent& kick);
bool COMMENTARY_followUpKick(); // called by the follow-up timer (director.h), when the ball's flight is known

enum class DeflectionKind
{
    touched, // touched in any way
    stopped  // stopped a shot that would have entered the goal
};
void COMMENTARY_onDeflection(DeflectionKind kind, PlayerRef player);
