/*
 * Measures the update of all controllers and the choice of a player to switch to. Both need a
 * match in full play, which joinRunningMatch() provides; the benchmarks hold the match it returns
 * until their loops are done.
 */
#include "ai/team/tactics/human_help.h"
#include "hot_path.h"
#include "lab/match/headless_match.h"
#include "match/control/controllers.h"
#include "match/control/handover.h"
#include "match/control/pad_actions.h"
#include "match/core/match.h"
#include "system/print.h"

// Plays until an outfield player has the ball, and then attaches that many controllers, side by side in turn.
static std::unique_ptr<Lab::HeadlessMatch> joinRunningMatch(int controllers)
{
    constexpr int kLeastSteps = 600, kStickStyle = 4, kPush = 100;
    PRINT_enablechannel(PrintChannel::general, false);
    auto headless = Lab::HeadlessMatch::enter({"NEVERENDING_GAME=1"});
    PRINT_enablechannel(PrintChannel::general, true);
    headless->start(1);
    // A reference and not a copy, so the loop below sees each change of possession.
    const PlayerRef& holder = match().ball.possessor;
    // Runs at least 600 steps, and then on until play is open and someone other than a keeper has
    // the ball.
    for (int step = 0;
         step < kLeastSteps || match().state.playState != PlayState::open || !holder || holder->isKeeper();
         step++)
        headless->step();
    for (int i = 0; i < controllers; i++)
    {
        // Starts with the side that is not in possession: if the holder is in team 0, controller 0
        // joins team 1 and controller 1 joins team 0. A single controller therefore defends.
        CONTROL_assignController(i, (holder->team->index + 1 + i) % 2);
        auto& values = match().controllers[i].snapshots[0].values;
        values[std::size_t(PadAction::style)] = kStickStyle;
        values[std::size_t(PadAction::stickX)] = values[std::size_t(PadAction::stickY)] = kPush;
    }
    return headless;
}

HOT_PATH("controls: a step of 20 controllers", at_most(2, "us"))
{
    const auto headless = joinRunningMatch(20);
    for (auto _ : state)
        CONTROL_updateAll();
}

HOT_PATH("controls: the choice of a switch in defence", at_most(2, "us"))
{
    const auto headless = joinRunningMatch(1);
    for (auto _ : state)
        benchmark::DoNotOptimize(TACTICS_autoSwitch(*match().controllers[0].player));
}
