#include "tm/modes/friendly_mode.h"

#include "shell/moments.h"
#include "system/settings.h"
#include "tm/modes/co_operative.h"
#include "tm/modes/dream_match.h"
#include "tm/modes/home_and_away.h"
#include "tm/modes/shootout.h"
#include "tm/modes/situation.h"

namespace TM
{

MatchMode friendlyMode()
{
    return MatchMode(VAR_getint("FRIENDLY_MODE"));
}

void setFriendlyMode(MatchMode mode)
{
    VAR_setint("FRIENDLY_MODE", int(mode));
}

// Ends the special match that was played, except for a tie over two legs, which the game's main loop ends.
static void endFriendlyMode()
{
    switch (friendlyMode())
    {
    case MatchMode::cooperative:
        CoOperative::leave();
        break;
    case MatchMode::dreamMatch:
        DreamMatch::removeTeams();
        setFriendlyMode(MatchMode::ordinary);
        break;
    case MatchMode::situation:
        SituationCreator::leave();
        break;
    case MatchMode::shootoutOnly:
        setFriendlyMode(MatchMode::ordinary);
        break;
    default:
        break;
    }
}

static const ShellStep kEnd(FrontEndEntry::modes, "special match", endFriendlyMode);
// The menus' choices are for one match only.
static const ShellStep kForget(FrontEndExit::modes, "special match",
                               []
                               {
                                   PKShootout::destroy();
                                   HomeAndAway::destroy();
                                   DreamMatch::destroy();
                               });

} // namespace TM
