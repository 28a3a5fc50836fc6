#include "ai/player/receive/reception.h"
#include "ai/team/decide/options.h"
#include "ai/team/decide/snapshot.h"
#include "hot_path.h"
#include "lab/decide/situations.h"
#include "match/assist/interception.h"
#include "match/assist/pass.h"
#include "match/ball/kick.h"
#include "match/control/cues.h"
#include "match/control/handover.h"
#include "match/core/movement.h"

// Each of a decision's three calls is measured in a situation that gives it much to look at.
static void buildOptions(benchmark::State& state, std::string_view situation, DecisionPhase phase)
{
    Lab::SituationStage stage(0, {});
    const MatchPlayer& holder = stage.arrange(*Lab::findSituation(situation));
    for (auto _ : state)
    {
        CPUAI_takeSnapshot(holder);
        benchmark::DoNotOptimize(CPUAI_buildOptions(OptionContext(holder, false), phase));
    }
}

HOT_PATH("decision: snapshot, long balls and shot", at_most(10, "us"))
{
    buildOptions(state, "edge-of-box", DecisionPhase::longBalls);
}

HOT_PATH("decision: snapshot, ground passes and sprint", at_most(10, "us"))
{
    buildOptions(state, "run-behind", DecisionPhase::groundPasses);
}

HOT_PATH("decision: snapshot and dribbles", at_most(10, "us"))
{
    buildOptions(state, "free-mate", DecisionPhase::dribbles);
}

// The worst case: the ball stays low for all 200 frames that are searched, and every defender can reach every
// point of its path. None is ever chosen, because the receiver is nearer, so all tests run to their end.
HOT_PATH("interception search: 200 frames, all defenders in reach", at_most(50, "us"))
{
    constexpr int frames = 205;
    constexpr float rolls = 40, nearestDefender = 200, spacing = 10;
    Lab::SituationStage stage(0, {});
    MatchPlayer& receiver = stage.arrange(*Lab::findSituation("room-ahead"));
    const MatchTeam& defenders = *receiver.team->opponent;
    const Vector3 ball = match().ball.position, target = ball + Vector3{0, 0, rolls};
    for (const PlayerRef defender : defenders.onPitch())
        stage.stand(*defender,
                    stage.turned(ball) + Vector3{nearestDefender + spacing * float(defender->slot), 0, 0}, 0);
    AI_enterReceiveTask(stage.defender(Lab::kLeftStriker)); // each candidate is compared with him too
    BALL_kickToTarget(target, frames, receiver, kKickPass);
    match().ball.controlPlayer = nullptr;
    match().state.expected = {receiver, match().state.clock.frame + frames, target};
    if (ASSIST_predictInterceptor(defenders))
        state.SkipWithError("the search ends early");
    for (auto _ : state)
        benchmark::DoNotOptimize(ASSIST_predictInterceptor(defenders));
}

static void pressPass(benchmark::State& state, void (*press)(MatchPlayer&))
{
    Lab::SituationStage stage(0, {});
    MatchPlayer& passer = stage.arrange(*Lab::findSituation("run-behind"));
    CONTROL_assignController(0, passer.team->index);
    MatchController& controller = *passer.controller;
    match().gauges[passer.team->index].value = 0.5f;
    for (auto _ : state)
    {
        passer.passReadyFrame = 0;
        controller.smoothedDirection = MATCHMATH_wrapTurn(controller.smoothedDirection + 0.07f);
        press(passer);
    }
}

HOT_PATH("a human's pass", at_most(5, "us"))
{
    pressPass(state, ASSIST_smartPass);
}

HOT_PATH("a human's pass with the gauge", at_most(5, "us"))
{
    pressPass(state, ASSIST_groundPass);
}
