#include "ai/player/keeper/keeper.h"

#include "ai/player/keeper/keeper_moves.h"
#include "ai/player/keeper/keeper_state.h"
#include "ai/player/keeper/keeper_view.h"
#include "ai/player/keeper/save_log.h"
#include "ai/player/keeper/save_test.h"
#include "anim/match_animation.h"
#include "match/ball/possession.h"
#include "match/ball/predict.h"
#include "match/core/search.h"

void GOALIE_init()
{
    GOALIE_readTuning();
    GOALIE_buildMoveTables(Animation::ANIM_getGlobalBank());
    GOALIE_openSaveLog();
}

void GOALIE_forgetWarnings()
{
    for (KeeperState& keeper : match().keepers)
        keeper.ballReleaseFlag = keeper.shotWarned = false;
}

ShotLineClass GOALIE_shotLineClass(const MatchPlayer& kicker)
{
    constexpr int lookAhead = 10;
    constexpr float atHim = 1.0f / 72, nearHim = 1.0f / 18;
    const PlayerRef keeper = TEAM_getGoalkeeper(kicker.team->opponent->index);
    if (!keeper)
        return ShotLineClass::nearKeeper;
    const Vector3 ball = match().ball.position;
    const float off =
        MATCHMATH_absWrapTurn(MATCHMATH_heading(ball, BALL_predictPosition(lookAhead, Extend::yes)) -
                              MATCHMATH_heading(ball, PLAYER_getPosition(*keeper)));
    return off < atHim     ? ShotLineClass::atKeeper
           : off > nearHim ? ShotLineClass::awayFromKeeper
                           : ShotLineClass::nearKeeper;
}

bool GOALIE_dropPlan(MatchPlayer& keeper)
{
    SavePlan& plan = GOALIE_stateOf(keeper).plan;
    const bool wasPending = plan.savePending;
    plan.cancel();
    return wasPending;
}

bool GOALIE_trySave(MatchPlayer& keeper, float power, float skillFactor)
{
    constexpr int difficultyOfOwnBall = 20;
    const BallState& ball = match().ball;
    auto entry = BALL_getPathEntry(ball.path.marks[PathMark::leftPitch]);
    if (!entry)
        entry = BALL_getPathEntry(ball.path.marks[PathMark::postOrBar]);
    if (GOALIE_tuning().perfect || !entry)
        return true;
    const SaveVerdict verdict = ball.possessor && ball.possessor->team == keeper.team
                                    ? SaveVerdict{true, difficultyOfOwnBall}
                                    : CPUAI_shotSaveTest(keeper, entry->position, power, skillFactor);
    GOALIE_stateOf(keeper).saveDifficulty = verdict.difficulty;
    return verdict.saved;
}

void GOALIE_takeBallInHands(MatchPlayer& keeper)
{
    BALL_setPossessor(keeper, Touch::controlled);
    match().ball.holder = keeper;
    GOALIE_stateOf(keeper).ballInHands = true;
}
