/*
 * Defines set-piece entry points with empty bodies; the free kick's start returns false.
 */
#include "ai/player/setpieces.h"

void SETPIECE_startCorner(MatchTeam&) {}

bool SETPIECE_startFreeKick(MatchTeam&, MatchPlayer&)
{
    return false;
}

void AI_startShortFreeKick(MatchPlayer&) {}

void AI_startKickTakerTask(MatchPlayer&) {}

void GOALIE_placeAtKickoff(MatchPlayer&) {}
