#include "ai/player/set_piece/set_pieces.h"

#include "match/core/match.h"
#include "match/core/play_state.h"
#include "match/core/search.h"
#include "match/restarts/short_free_kick.h"

// Stand-in: waits for rehearsed set pieces.
bool SETPIECE_isActive()
{
    return false;
}

// Stand-in: waits for rehearsed set pieces. The nearest player takes the corner as a short free kick.
void SETPIECE_startCorner(MatchTeam& team)
{
    for (const MatchTeam& side : match().teams)
        TEAM_setAllTasks(side, Task::openPlay);
    if (const PlayerRef taker =
            TEAM_findNearestPlayer(team.index, match().ball.restartSpot, {.position = kKeeperPosition}))
        AI_startShortFreeKick(*taker);
}

// Stand-in: waits for rehearsed set pieces.
bool SETPIECE_startFreeKick(MatchTeam&, MatchPlayer&)
{
    return false;
}

// Stand-in: waits for the library of set plays.
std::array<int, 4> SETPIECE_offeredPlayTexts()
{
    return {-1, -1, -1, -1};
}

// Stand-in: waits for the rehearsed set plays.
PlayerRef SETPIECE_receiverTarget()
{
    return {};
}

// Stand-in: waits for rehearsed set pieces.
bool SETPIECE_anyFinishingRun()
{
    return false;
}
