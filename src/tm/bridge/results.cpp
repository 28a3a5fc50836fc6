#include "tm/bridge/results.h"

#include "match/core/match.h"
#include "match/line_up/sheet.h"
#include "shell/moments.h"
#include "shell/state.h"
#include "system/settings.h"
#include "tm/bridge/competition_result.h"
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
    const auto [homeGoals, awayGoals] = matchGoals();
    PROFILE_hooks.noteAccomplishment({matchHomeTeam, matchAwayTeam, homeGoals, awayGoals, leagueId});
}

static void returnFromFriendly()
{
    if (isKeptInRecords())
        for (const int side : {0, 1})
            PROFILE_hooks.addMatchResult(side, teamMatchReport(side, matchWinner()));
    noteAccomplishment(kTournamentKey);
}

void returnFromMatch()
{
    TEAMSHEET_store().sheetsBuilt = false;
    if (std::exchange(playsOnHomeGround, false))
        VAR_setint("STADIUM", -1);
    if (!CompetitionControl::get().hasSeason())
        return returnFromFriendly();
    returnToCompetition();
    const int loser = matchWinner() == 1 ? matchHomeTeam : matchAwayTeam;
    noteAccomplishment(TeamSelect::get().leagueOfTeam(loser));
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
