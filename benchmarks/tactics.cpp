#include "ai/team/tactics/tactics.h"
#include "ai/team/manager/manager.h"
#include "hot_path.h"
#include "lab/match/headless_match.h"
#include "match/core/match.h"
#include "system/print.h"

static std::unique_ptr<Lab::HeadlessMatch> startComputerMatch()
{
    PRINT_enablechannel(PrintChannel::general, false);
    auto headless = Lab::HeadlessMatch::enter({"NEVERENDING_GAME=1"});
    PRINT_enablechannel(PrintChannel::general, true);
    headless->start(1);
    return headless;
}

// Plays on, unmeasured, to a later moment of open play.
static void skipAhead(benchmark::State& state, Lab::HeadlessMatch& headless, int steps)
{
    state.PauseTiming();
    for (int step = 0; step < steps || match().state.playState != PlayState::open; step++)
        headless.step();
    state.ResumeTiming();
}

// Each moment of a real match is updated for ten rounds of both cycles.
HOT_PATH("tactics: the step for both teams", at_most(15, "us"))
{
    constexpr int kUpdatesPerMoment = 60, kStepsBetweenMoments = 20;
    const auto headless = startComputerMatch();
    int updates = 0;
    for (auto _ : state)
    {
        if (updates++ % kUpdatesPerMoment == 0)
            skipAhead(state, *headless, kStepsBetweenMoments);
        match().state.clock.frame++;
        TACTICS_update();
    }
}

HOT_PATH("manager: a formation applied anew", at_most(20, "us"))
{
    const auto headless = startComputerMatch();
    bool allOut = false;
    for (auto _ : state)
        TEAMMGR_applyFormation(PlayStyle::wings,
                               (allOut = !allOut) ? Mentality::desperate : Mentality::attack, 0);
}

HOT_PATH("match: a whole step of open play between two computer sides", at_most(60, "us"))
{
    const auto headless = startComputerMatch();
    for (auto _ : state)
    {
        if (match().state.playState != PlayState::open)
            skipAhead(state, *headless, 0);
        headless->step();
    }
}
