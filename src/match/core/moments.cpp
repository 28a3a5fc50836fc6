// The simulation's part in the game's match: entered, started, played and left with it.

#include "shell/moments.h"
#include "ai/team/formation/formation_pool.h"
#include "input/sides.h"
#include "match/core/besim.h"
#include "match/core/commands.h"
#include "match/core/events.h"
#include "match/core/match.h"
#include "match/line_up/sheet.h"
#include "shell/state.h"
#include "system/print.h"
#include "system/random.h"

static bool g_entered = false;

// A team that the database does not know leaves its sheet empty.
static bool bothTeamsAreKnown()
{
    for (const int side : {0, 1})
        if (const TeamSheet& sheet = TEAMSHEET_get(side); sheet.playerCount == 0)
        {
            PRINT_message("BESIM_init - no match: there is no team %d\n", sheet.teamId);
            return false;
        }
    return true;
}

static void enter()
{
    if (!bothTeamsAreKnown())
    {
        BE_exitReason = ExitReason::frontEnd;
        return;
    }
    const std::string missing = BESIM_findMissingSetting();
    if (!missing.empty())
        PRINT_message("BESIM_init - no match without the setting %s\n", missing.c_str());
    else if (!FORMATION_first())
        PRINT_message("BESIM_init - no match without formations\n");
    else
        g_entered = BESIM_init();
    if (!g_entered)
        BE_exitReason = ExitReason::frontEnd;
}

static void begin()
{
    BE_startmatch(RAND_next());
    INPUTSYS_recordsides(
        [](int controller, InputSide side) {
            AICMD_record(ControllerSelect{controller, int(side)});
        });
    AICMD_endFrame(); // a practice must know which side people play before its first restart
}

static void watchPeriod()
{
    const std::uint32_t flags = match().state.clock.flags;
    if (flags & kClockPeriodOver && !(flags & kClockResultFinal))
        BE_exitReason = ExitReason::nextPeriod;
}

static void leave()
{
    if (g_entered)
        BESIM_endMatch();
    g_entered = false;
}

template<void (*call)()>
static void whenEntered()
{
    if (g_entered)
        call();
}

static const ShellStep kEnter(MatchEntry::simulation, "simulation", enter);
static const ShellStep kBegin(MatchStart::simulation, "simulation", whenEntered<begin>);
static const ShellStep kPeriod(PeriodStart::simulation, "simulation", whenEntered<BESIM_startHalf>);
static const ShellStep kStep(MatchStep::simulation, "simulation", whenEntered<BE_stepsim>);
static const ShellStep kWatch(MatchStep::period, "simulation", whenEntered<watchPeriod>);
static const ShellStep kLeave(MatchEnd::simulation, "simulation", leave);
static const ShellStep kEvents(MatchEnd::events, "events", EVENT_clearAll);
