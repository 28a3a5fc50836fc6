// The cut-scenes' part in the game's match.

#include "pres/cut_scene/engine.h"
#include "shell/moments.h"
#include "shell/state.h"

static void enterCutScenes()
{
    // No engine is made once there is a reason to exit; the step for the match's end has no such
    // check.
    if (BE_exitReason == ExitReason::none)
        NIS_createEngine();
}

static const ShellStep kEnterScenes(MatchEntry::scripts, "cut-scenes", enterCutScenes);
static const ShellStep kLeaveScenes(MatchEnd::cutScenes, "cut-scenes", NIS_destroyEngine);
