#include "ai/player/set_piece/set_pieces.h"

// Stand-in: waits for rehearsed set pieces.
bool SETPIECE_isActive()
{
    return false;
}

// Stand-in: waits for rehearsed set pieces.
void SETPIECE_startCorner(MatchTeam&) {}

// Stand-in: waits for rehearsed set pieces.
bool SETPIECE_startFreeKick(MatchTeam&, MatchPlayer&)
{
    return false;
}

// Stand-in: waits for the restart tasks.
void AI_startShortFreeKick(MatchPlayer&) {}

// Stand-in: waits for the restart tasks.
void AI_startKickTakerTask(MatchPlayer&) {}

// Stand-in: waits for the restart tasks.
void GOALIE_placeAtKickoff(MatchPlayer&) {}

// Stand-in: waits for the library of set plays.
std::array<int, 4> SETPIECE_offeredPlayTexts()
{
    return {-1, -1, -1, -1};
}
