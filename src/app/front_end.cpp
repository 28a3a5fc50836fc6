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

bool FE_run()
{
    FrameClock clock;
    while (FE_inFrontEnd)
    {
        FRAME_begin();
        clock.advance(PLATFORM_nanoseconds(), true);
        if ((clock.due() || CLOCK_islinked()) && INPUTSYS_fetch())
            stepFrame();
        clock.drop(); // menus that were late go on from where they are
        FRAME_show();
        FRAME_wait(clock);
    }
    return FE_quitRequested;
}

void FE_leave()
{
    SHELL_run<FrontEndExit>();
}
