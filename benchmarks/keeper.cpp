#include "ai/player/keeper/keeper.h"
#include "ai/player/keeper/interception.h"
#include "hot_path.h"
#include "lab/keeper/goal_drill.h"
#include "match/ball/kick.h"
#include "match/ball/predict.h"

static void strikeLongShot(Lab::GoalDrill& drill)
{
    const float line = match().pitch.halfLength;
    const Lab::DrillShot shot = {
        .from = {300, 0, line - 1500}, .aim = {-150, 60, line}, .speed = 36, .power = 0.8f};
    drill.setUp(0, shot.from);
    drill.launch(shot);
    BALL_predictPosition(kLaunchFrames, Extend::yes);
}

HOT_PATH("keeper: save test", at_most(5, "us"))
{
    Lab::GoalDrill drill;
    strikeLongShot(drill);
    for (auto _ : state)
        benchmark::DoNotOptimize(GOALIE_trySave(drill.keeper(), 0.8f, 1));
}

HOT_PATH("keeper: choice of a save", at_most(30, "us"))
{
    Lab::GoalDrill drill;
    strikeLongShot(drill);
    for (auto _ : state)
        benchmark::DoNotOptimize(GOALIE_chooseSaveMove(drill.keeper(), SaveOutcome::saved));
}

HOT_PATH("keeper: interception planner", at_most(15, "us"))
{
    Lab::GoalDrill drill;
    const float line = match().pitch.halfLength;
    drill.setUp(0, {500, 0, line - 800});
    BALL_kickToTarget(drill.turned({200, 0, line - 400}), 60, drill.opponent(), kKickPass);
    for (auto _ : state)
        GOALIE_planInterception(drill.keeper());
}
