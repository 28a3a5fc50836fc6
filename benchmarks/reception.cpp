/*
 * Times the decisions about receiving a ball: planning a pass of either kind, and judging who
 * reaches a loose one. All start from the same arranged situation, and no loop steps the match, so
 * each round answers the same question. The general print channel is off meanwhile and is turned
 * on again at the end.
 */
#include "ai/player/receive/ball_reach.h"
#include "ai/player/receive/pass_planning.h"
#include "hot_path.h"
#include "lab/decide/situations.h"
#include "match/ball/kick.h"
#include "match/core/movement.h"
#include "system/print.h"

static void planReceptions(benchmark::State& state, KickKind kind, ReceiverMode mode)
{
    PRINT_enablechannel(PrintChannel::general, false);
    Lab::SituationStage stage(0, {});
    MatchPlayer& passer = stage.arrange(*Lab::findSituation("long-ball"));
    for (auto _ : state)
    {
        // Built anew in each round, so that a call never starts from a plan which the call before
        // has filled in.
        ReceivePlan plan = {.touchFrame = match().state.clock.frame + 18,
                            .kick = {.kind = kind,
                                     .receiver = stage.attacker(Lab::kRightStriker),
                                     .mode = mode,
                                     .intoRun = kind == KickKind::lofted}};
        AI_planPassReception(passer, plan);
        benchmark::DoNotOptimize(plan);
    }
    PRINT_enablechannel(PrintChannel::general, true);
}

HOT_PATH("reception: planning a ground pass, to the feet or into the run", at_most(20, "us"))
{
    planReceptions(state, KickKind::groundPass, ReceiverMode::decide);
}

HOT_PATH("reception: planning a lob and its header duel", at_most(20, "us"))
{
    planReceptions(state, KickKind::lofted, ReceiverMode::toFeet);
}

HOT_PATH("reception: who of 20 players reaches a loose ball", at_most(15, "us"))
{
    PRINT_enablechannel(PrintChannel::general, false);
    Lab::SituationStage stage(0, {});
    stage.arrange(*Lab::findSituation("long-ball"));
    // Kicked once before the loop, with no player given as the kicker.
    BALL_kickToTarget({1800, 0, 0}, 150, nullptr, 0);
    for (auto _ : state)
        benchmark::DoNotOptimize(AI_evaluateBallReach());
    PRINT_enablechannel(PrintChannel::general, true);
}
