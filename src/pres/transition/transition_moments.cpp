// The transitions' part in the game's match. Without a screen there are none.

#include "match/core/hooks.h"
#include "pres/transition/transition.h"
#include "render/match/driver.h"
#include "shell/moments.h"

static void enterTransitions()
{
    if (!RM_hasScene())
        return;
    TRANSITION_loadTextures();
    MATCH_hooks.startTransition = TRANSITION_start;
}

static void leaveTransitions()
{
    MATCH_hooks.startTransition = MatchHooks().startTransition;
    TRANSITION_purgeTextures();
}

static const ShellStep kEnterTransitions(MatchEntry::replay, "transitions", enterTransitions);
static const ShellStep kLeaveTransitions(MatchEnd::replay, "transitions", leaveTransitions);
