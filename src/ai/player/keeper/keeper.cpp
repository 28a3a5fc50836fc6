#include "ai/player/keeper/keeper.h"

#include "match/ball/possession.h"
#include "match/core/match.h"

// Stand-in: waits for the keeper's saves.
bool GOALIE_trySave(MatchPlayer&, float, float)
{
    return false;
}

// Stand-in: waits for the keeper's saves.
std::optional<SaveContact> GOALIE_chooseSaveMove(MatchPlayer&, SaveOutcome, bool)
{
    return {};
}

// Stand-in: waits for the keeper's saves.
bool GOALIE_isSteered(const MatchPlayer&)
{
    return false;
}

// Stand-in: waits for the keeper's saves.
bool GOALIE_dropPlan(MatchPlayer&)
{
    return false;
}

// Stand-in: waits for the keeper's saves.
void GOALIE_logPossession(const MatchPlayer&) {}

// Stand-in: waits for the keeper's saves.
void GOALIE_logGoal() {}

// Stand-in: waits for the keeper's saves.
void GOALIE_logStoppage() {}

void GOALIE_forgetWarnings()
{
    for (KeeperState& keeper : match().keepers)
        keeper.ballReleaseFlag = false;
}

// Stand-in: waits for the keeper's saves.
void GOALIE_warnOfShot(const MatchPlayer&, MatchPlayer&, float) {}

// Stand-in: waits for the keeper's saves.
ShotLineClass GOALIE_shotLineClass(const MatchPlayer&)
{
    return ShotLineClass::nearKeeper;
}

void GOALIE_takeBallInHands(MatchPlayer& keeper)
{
    BALL_setPossessor(keeper, Touch::controlled);
    match().ball.holder = keeper;
    match().keepers[keeper.team->index].ballInHands = true;
}
