#include "ai/player/tackle/jostle.h"

// Stand-in: waits for jostling.
bool AI_canStartJostleTest(const MatchPlayer&)
{
    return false;
}

// Stand-in: waits for jostling.
void AI_startJostleTest(MatchPlayer&, MatchPlayer&) {}
