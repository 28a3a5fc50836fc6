#include "tm/bridge/results.h"

#include "match/core/match.h"
#include "match/line_up/sheet.h"
#include "save/profiles.h"
#include "save/saved_files.h"
#include "shell/moments.h"
#include "shell/state.h"
#include "system/settings.h"
#include "tm/bridge/competition_result.h"
#include "tm/bridge/match_set_up.h"
#include "tm/control/control.h"
#include "tm/control/season_file.h"
#include "tm/control/team_select.h"

namespace TM
{

// Practice, situations and mere shoot-outs don't count for the records.
static bool isKeptInRecords()
{
    const auto mode = MatchMode(VAR_getint("FRIENDLY_MODE"));
    if (match().state.isPractice())
        return false;
    return mode == MatchMode::ordinary || mode == MatchMode::twoLegs || mode == MatchMode::dreamMatch;
}

// Adds the result to the profile of everybody who played, once for each person.
void addToProfiles(int side, const MatchTeamReport& report)
{
    const VenueReport& result = side ? report.away : report.home;
    for (GUI::UserProfile& profile : GUI::ProfileManager::Get().Profiles())
        if (profile.controllerSide == side && !std::exchange(profile.resultRecorded, true))
            profile.AddMatchResult({report.teamId, report.opponentId, result.goalsScored,
                                    result.goalsConceded, report.yellowCards, report.redCards});
}

static void returnFromFriendly()
{
    if (isKeptInRecords())
        for (const int side : {0, 1})
            addToProfiles(side, teamMatchReport(side, matchWinner()));
}

static void forgetWhoIsRecorded()
{
    for (GUI::UserProfile& profile : GUI::ProfileManager::Get().Profiles())
        profile.resultRecorded = false;
}

void recordBeforePlayingAgain()
{
    if (CompetitionControl::get().hasSeason()) // a leg that is played again replaces the one before
        return;
    forgetWhoIsRecorded();
    returnFromFriendly();
    GUI::GuioStatus::Get().MarkChanged(SaveType::profile);
    GUI::GUIO::Get().SaveChanges(); // the program may end during the next match
}

void returnFromMatch()
{
    TEAMSHEET_store().sheetsBuilt = false;
    if (std::exchange(playsOnHomeGround, false))
        VAR_setint("STADIUM", -1);
    forgetWhoIsRecorded();
    if (CompetitionControl::get().hasSeason())
        returnToCompetition();
    else
        returnFromFriendly();
    noteChangesOfMatch();
}

// False if the match's data could not be loaded: then it has no result.
static bool g_matchBegan = false;

static void enterFrontEnd()
{
    if (std::exchange(g_matchBegan, false) &&
        GameMode(VAR_getint("OPTIONS/GAMEMODE")) != GameMode::replayViewer)
        returnFromMatch();
    TEAMSHEET_store().sheetsBuilt = false;
}

static const ShellStep kBegan(PeriodStart::simulation, "results",
                              [] { g_matchBegan = BE_exitReason == ExitReason::none; });
static const ShellStep kCreate(FrontEndEntry::season, "season",
                               [] { CompetitionControl::get().createSeason(); });
static const ShellStep kResults(FrontEndEntry::results, "results", enterFrontEnd);

} // namespace TM
