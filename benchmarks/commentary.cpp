#include "audio/commentary/director.h"
#include "hot_path.h"
#include "lab/match/headless_match.h"
#include "match/core/hooks.h"
#include "match/core/match.h"
#include "match/flow/tracker.h"

// In open play with the ball at a player's feet, which is what the director looks at most closely.
HOT_PATH("commentary: the director's step", at_most(2, "us"))
{
    constexpr int kMostSteps = 10000;
    const auto match = Lab::HeadlessMatch::enter({}, Lab::Presentation::none);
    if (!match)
        return state.SkipWithError("no match");
    match->start(7);
    const auto isRun = [] { return ::match().tracker.holdFrames > 60; };
    for (int step = 0; step < kMostSteps && !isRun(); step++)
        match->step();
    if (!isRun())
        state.SkipWithError("nobody runs with the ball");
    for (auto _ : state)
        MATCH_hooks.commentary.update();
}
