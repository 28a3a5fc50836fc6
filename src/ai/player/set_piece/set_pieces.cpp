#include "ai/player/set_piece/set_pieces.h"

void SETPIECE_startCorner(MatchTeam&) {}

bool SETPIECE_startFreeKick(MatchTeam&, MatchPlayer&)
{
    return false;
}

void AI_startShortFreeKick(MatchPlayer&) {}

void AI_startKickTakerTask(MatchPlayer&) {}

void GOALIE_placeAtKickoff(MatchPlayer&) {}
