#include "ai/player/defence/organic.h"

// Stand-in: waits for organic defence.
bool AI_organicDefenceCheck(MatchPlayer&)
{
    return false;
}
