#include "ai/player/set_piece/play_choice.h"
#include "ai/player/set_piece/set_pieces.h"
#include "hot_path.h"
#include "lab/setplay/rehearsal.h"
#include "match/core/besim.h"

HOT_PATH("set play: load, assign and start both sides", at_most(100, "us"))
{
    Lab::Rehearsal rehearsal;
    rehearsal.setUp({});
    for (auto _ : state)
        benchmark::DoNotOptimize(SETPIECE_startPlay(*SETPIECE_choosePlay(), rehearsal.attackers()));
}

HOT_PATH("set play: a step from the countdown to the header", at_most(100, "us"))
{
    Lab::Rehearsal rehearsal;
    for (auto _ : state)
    {
        if (!SETPIECE_anyFinishingRun())
        {
            state.PauseTiming();
            rehearsal.setUp({.play = {.number = 2}});
            while (match().kickCountdown.owner == CountdownOwner::none)
                rehearsal.step();
            state.ResumeTiming();
        }
        BE_stepsim();
    }
}
