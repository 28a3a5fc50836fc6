/*
 * Times the start of a set play and the steps that carry it out, and fails if either allocates. A
 * rehearsal supplies the players and the restart.
 */
#include "ai/player/set_piece/play_choice.h"
#include "ai/player/set_piece/set_pieces.h"
#include "allocations.h"
#include "hot_path.h"
#include "lab/setplay/rehearsal.h"
#include "match/core/besim.h"
#include "match/restarts/kick_displays.h"

HOT_PATH("set play: load, assign and start both sides", at_most(100, "us"))
{
    Lab::Rehearsal rehearsal;
    rehearsal.setUp({});
    // Taken after the set-up, whose allocations don't matter.
    const std::size_t allocations = countAllocations();
    for (auto _ : state)
        benchmark::DoNotOptimize(SETPIECE_startPlay(*SETPIECE_choosePlay(), rehearsal.attackers()));
    if (countAllocations() != allocations)
        state.SkipWithError("starting a set play allocates");
}

HOT_PATH("set play: a step from the countdown to the header", at_most(100, "us"))
{
    Lab::Rehearsal rehearsal;
    std::size_t allocations = 0;
    for (auto _ : state)
    {
        // When no finishing run is left, a new rehearsal is brought up to its countdown with the
        // clock stopped. The allocations of this part are not counted either, since the count is
        // taken below it.
        if (!SETPIECE_anyFinishingRun())
        {
            state.PauseTiming();
            rehearsal.setUp({.play = {.number = 2}});
            while (match().kickCountdown.owner == CountdownOwner::none)
                rehearsal.step();
            state.ResumeTiming();
        }
        const std::size_t before = countAllocations();
        BE_stepsim();
        allocations += countAllocations() - before;
    }
    if (allocations)
        state.SkipWithError("a step allocates");
}
