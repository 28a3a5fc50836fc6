#include "app/front_end.h"

#include "app/frame.h"
#include "input/input_system.h"
#include "match/core/modes.h"
#include "platform/clock.h"
#include "shell/jobs.h"
#include "shell/moments.h"
#include "shell/state.h"
#include "system/settings.h"

void FE_enter()
{
    FE_inFrontEnd = !VAR_getint("SKIP_FE") && BE_exitReason != ExitReason::quit;
    INPUTSYS_setmode(InputMode::menu);
    SHELL_run<FrontEndEntry>();
    // A replay from a file was watched; the next match is played.
    if (GameMode(VAR_getint("OPTIONS/GAMEMODE")) == GameMode::replayViewer)
        VAR_popint("OPTIONS/GAMEMODE");
}

static void stepFrame()
{
    FEJOBS_runAll();
    SHELL_run<FrontEndStep>();
}

// With other machines, the frames that have arrived set the pace, or the slowest picture would delay all of
// them. Alone, menus that were late go on from where they are.
static void runSteps(const FrameClock& clock, StepInput& input)
{
    constexpr int kMostLinkedSteps = 10; // for one picture
    for (int i = 0; FE_inFrontEnd && i < (CLOCK_islinked() ? kMostLinkedSteps : std::min(clock.due(), 1)) &&
                    input.fetch();
         ++i)
        stepFrame();
}

bool FE_run()
{
    FrameClock clock;
    StepInput input;
    while (FE_inFrontEnd)
    {
        FRAME_begin();
        clock.advance(PLATFORM_nanoseconds(), true);
        runSteps(clock, input);
        clock.drop();
        FRAME_show();
        input.notePicture();
        FRAME_wait(clock);
    }
    return FE_quitRequested;
}

void FE_leave()
{
    SHELL_run<FrontEndExit>();
}
