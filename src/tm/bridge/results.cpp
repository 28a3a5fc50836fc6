#include "tm/bridge/results.h"

#include "match/core/match.h"
#include "match/line_up/sheet.h"
#include "shell/moments.h"
#include "shell/state.h"
#include "system/settings.h"
#include "tm/bridge/match_set_up.h"
#include "tm/control/control.h"
#include "tm/control/team_select.h"

namespace TM
{

// Practices, situations and shoot-outs don't count for the records.
static bool isKeptInRecords()
{
    const auto mode = MatchMode(VAR_getint("FRIENDLY_MODE"));
    return mode == MatchMode::ordinary || mode == MatchMode::twoLegs || mode == MatchMode::dreamMatch;
}

static void noteAccomplishment(int leagueId)
{
    const auto& teams = match().statistics.teams;
    PROFILE_hooks.noteAccomplishment(
        {matchHomeTeam, matchAwayTeam, teams[0].goals, teams[1].goals, leagueId});
}

static void returnFromFriendly()
{
    constexpr int kNationalSides = 78;
    if (isKeptInRecords())
        for (const int side : {0, 1})
            PROFILE_hooks.addMatchResult(side, teamMatchReport(side, matchWinner()));
    noteAccomplishment(kNationalSides);
}

void returnFromMatch()
{
    TEAMSHEET_store().sheetsBuilt = false;
    returnFromFriendly();
}

// A match whose data could not be loaded never began and has no result.
static bool g_matchBegan = false;

static void enterFrontEnd()
{
    constexpr int kReplayViewer = 4; // OPTIONS/GAMEMODE
    if (std::exchange(g_matchBegan, false) && VAR_getint("OPTIONS/GAMEMODE") != kReplayViewer)
        returnFromMatch();
    TEAMSHEET_store().sheetsBuilt = false;
}

static const ShellStep kBegan(PeriodStart::simulation, "results",
                              [] { g_matchBegan = BE_exitReason == ExitReason::none; });
static const ShellStep kCreate(FrontEndEntry::season, "season",
                               [] { CompetitionControl::get().createSeason(); });
static const ShellStep kResults(FrontEndEntry::results, "results", enterFrontEnd);

} // namespace TM
