#include "ai/player/setpieces.h"

void SETPIECE_startCorner(MatchTeam&) {}

void SETPIECE_startFreeKick(MatchTeam&, MatchPlayer&) {}

void AI_startKickTakerTask(MatchPlayer&) {}

void GOALIE_placeAtKickoff(MatchPlayer&) {}

void TEAM_positionAroundThrower(MatchPlayer&) {}
