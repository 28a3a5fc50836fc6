// The simulation's part in the game's match: entered, started, played and left with it.

#include "shell/moments.h"
#include "input/sides.h"
#include "match/core/besim.h"
#include "match/core/commands.h"
#include "match/core/events.h"
#include "match/core/hooks.h"
#include "match/core/match.h"
#include "match/core/periods.h"
#include "match/flow/excitement.h"
#include "match/flow/flow.h"
#include "shell/state.h"
#include "system/random.h"

// True from a successful enter() until leave(). The steps wrapped in whenEntered test it, so they
// do nothing in a match that the simulation did not enter.
static bool g_entered = false;

static void enter()
{
    MATCH_hooks.isPadMissing = INPUTSYS_ismissing;
    // BESIM_init() runs only after BESIM_canEnter() agrees. If either refuses, the exit reason
    // sends the game to the front end.
    g_entered = BESIM_canEnter() && BESIM_init();
    if (!g_entered)
        BE_exitReason = ExitReason::frontEnd;
}

static void begin()
{
    BE_startmatch(RAND_next());
    AICMD_recordSides();
    AICMD_endFrame(); // a practice must know which side people play before its first restart
}

static void runFlow()
{
    FLOW_runSteps(1);
}

static void watchPeriod()
{
    if (!BESIM_isNextPeriodDue())
        return;
    // Attract mode and a demo at its limit end the match here, even if the table holds further
    // periods.
    const bool cutShort = match().state.gameMode == GameMode::attract || DEMO_halflimitreached();
    BE_exitReason = cutShort ? ExitReason::matchOver : ExitReason::nextPeriod;
}

// Registered without whenEntered because it tests the flag itself and must also clear it for the
// next match.
static void leave()
{
    if (g_entered)
        BESIM_endMatch();
    g_entered = false;
}

// The function is a template argument, so each use yields a plain function without parameters, as
// ShellStep takes for enter().
template<void (*call)()>
static void whenEntered()
{
    if (g_entered)
        call();
}

static const ShellStep kEnter(MatchEntry::simulation, "simulation", enter);
static const ShellStep kBegin(MatchStart::simulation, "simulation", whenEntered<begin>);
static const ShellStep kPeriod(PeriodStart::simulation, "simulation", whenEntered<BESIM_startHalf>);
static const ShellStep kFlow(MatchStep::flow, "flow", whenEntered<runFlow>);
static const ShellStep kExcitement(MatchStep::tracking, "excitement",
                                   whenEntered<MATCHTRACK_updateExcitement>);
static const ShellStep kStep(MatchStep::simulation, "simulation", whenEntered<BE_stepsim>);
static const ShellStep kWatch(MatchStep::period, "simulation", whenEntered<watchPeriod>);
static const ShellStep kLeave(MatchEnd::simulation, "simulation", leave);
static const ShellStep kEvents(MatchEnd::events, "events", EVENT_clearAll);
