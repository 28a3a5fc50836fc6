#include "tm/bridge/match_set_up.h"

#include "db/select.h"
#include "match/core/hooks.h"
#include "match/core/periods.h"
#include "match/core/setup.h"
#include "match/line_up/sheet.h"
#include "shell/moments.h"
#include "shell/state.h"
#include "system/settings.h"
#include "tm/bridge/competition_match.h"
#include "tm/bridge/team_sheets.h"
#include "tm/control/control.h"
#include "tm/control/team_select.h"

namespace TM
{

static void resetCompetitionOptions()
{
    constexpr std::pair<std::string_view, int> kValues[] = {
        {VAR_name("OPTIONS/STARTROUNDTYPE"), 9}, {VAR_name("OPTIONS/GAMEENDINPK"), 0},
        {VAR_name("OPTIONS/GAMEENDINOT"), 0},    {VAR_name("OPTIONS/PREFABLEAGUE"), 0},
        {VAR_name("OPTIONS/PREFABCUP"), 3},      {VAR_name("OPTIONS/GAMENUMBER"), 0},
        {VAR_name("OPTIONS/PITCHWEAR"), 0},      {VAR_name("OPTIONS/TEAMSTOGOTHROUGH"), 99},
        {VAR_name("OPTIONS/NUMRELEGATED"), 0},   {VAR_name("PARTIAL_STADIUM"), 0},
        {VAR_name("OPTIONS/QUOR_FRIENDLY"), 0},  {VAR_name("OPTIONS/QUOR_ROUND_16"), 0}};
    if (!VAR_getint("OPTIONS/OVERRIDE_COMPTYPE"))
    {
        constexpr int noLeg = 3;
        VAR_setint("OPTIONS/COMPTYPE", 0);
        VAR_setint("OPTIONS/ROUNDTYPE", 0);
        VAR_setint("OPTIONS/LEG", noLeg);
    }
    for (const auto& [name, value] : kValues)
        VAR_setint(name, value);
    TEAMSHEET_store().knockoutMatch = false;
    TEAMSHEET_store().groupWord = 0;
    TEAMSHEET_store().competitionName.clear(); // a friendly's captions name no competition
    MATCH_setup.afterTwoLegs = ExtraTime::goldenGoal;
    MATCH_setup.everybodyFresh = true;
    MATCH_setup.suspensionsWaived = false;
    MATCH_setup.qualifiesByWinning = {};
    MATCH_setup.form = {};
    MATCH_setup.competitionPopup.reset();
    MATCH_setup.yellowCardLimit = TeamSelect::get().yellowCardLimit;
}

static void clearSituations()
{
    for (TeamSheet& sheet : TEAMSHEET_store().teams)
    {
        sheet.scenarioA.fill(-1);
        sheet.scenarioB.fill(-1);
    }
}

void setMatchTeams(int home, int away)
{
    const bool built =
        TEAMSHEET_store().sheetsBuilt && TEAMSHEET_get(0).teamId == home && TEAMSHEET_get(1).teamId == away;
    if (!built)
        buildTeamSheets(home, away);
}

void translateMatchNames()
{
    nameTeams();
    std::string& competition = TEAMSHEET_store().competitionName;
    if (!competition.empty())
        competition = CompetitionControl::get().competitionName(TeamSelect::get().competitionKey);
}

static void applyOnlineRules()
{
    constexpr int rankedMatch = 4;
    const int flow = VAR_getint("IS_ONLINE_FLOW");
    if (!flow)
        return;
    MATCH_setTieMode(flow == rankedMatch ? TieMode::silverGoal : TieMode::drawStands);
    if (flow == rankedMatch)
        TEAMSHEET_store().knockoutMatch = true;
    if (VAR_getint("QVSO_MODE"))
        MATCH_setTieMode(TieMode(VAR_getint("QVSO_TIEMODE")));
}

static void readOverallSkills()
{
    for (TeamSheet& sheet : TEAMSHEET_store().teams)
        sheet.overallSkill = DB::Select("teams", {"teamid", sheet.teamId}).GetFirstIntByName("overallskill");
}

bool startCompetitionFromFrontEnd()
{
    bool ready = true;
    clearSituations();
    resetCompetitionOptions();
    const TmControlImpl& definition = CompetitionControl::get().definition();
    if (VAR_getint("JOINT_MODE"))
    {
        VAR_setint("JOINT_MODE", 0);
        setMatchTeams(definition.homeTeam, definition.awayTeam);
        if (MATCH_getTieMode() == TieMode::silverGoal)
        {
            MATCH_setup.afterTwoLegs = ExtraTime::silverGoal;
            MATCH_setTieMode(TieMode::goldenGoal);
        }
    }
    else if (VAR_getint("SKIP_FE") || VAR_getint("PRACTICE_MODE"))
    {
        MATCH_setTieMode(TieMode::drawStands);
        setMatchTeams(VAR_getint("HOME_TEAM"), VAR_getint("AWAY_TEAM"));
    }
    else if (definition.definition == kMatchWithoutSeason)
    {
        setMatchTeams(definition.homeTeam, definition.awayTeam);
        MATCH_setTieMode(TieMode::askForDecider);
    }
    else
        ready = prepareCompetitionMatch();
    readOverallSkills();
    applyOnlineRules();
    return ready;
}

static void leaveFrontEnd()
{
    matchIsReady = true;
    if (FE_quitRequested)
        return;
    // If the competition has ended, the next match isn't part of it.
    CompetitionControl& control = CompetitionControl::get();
    if (control.season() && !control.season()->nextMarkedDay())
        control.end();
    control.start(kSingleMatchKey, std::array{VAR_getint("HOME_TEAM"), VAR_getint("AWAY_TEAM")});
    if (GameMode(VAR_getint("OPTIONS/GAMEMODE")) != GameMode::replayViewer)
        matchIsReady = startCompetitionFromFrontEnd();
}

static const ShellStep kLeave(FrontEndExit::competition, "competition", leaveFrontEnd);
static CompetitionForm competitionForm()
{
    switch (CompetitionControl::get().definition().definition)
    {
    case kNoCompetition:
    case kMatchWithoutSeason:
        return CompetitionForm::none;
    case kTournamentDefinition:
        return CompetitionForm::tournament;
    case kCustomDefinition:
        return CompetitionForm::custom;
    default:
        return CompetitionForm::season;
    }
}

void fillMatchHooks()
{
    MATCH_hooks.isPartOfSeason = [] { return CompetitionControl::get().hasSeason(); };
    MATCH_hooks.competition = {.form = competitionForm,
                               .isUserTeam = [](int teamId)
                               {
                                   const auto& teams = CompetitionControl::get().definition().userTeams;
                                   return std::ranges::find(teams, teamId) != teams.end();
                               }};
}

static const ShellStep kHook(MatchEntry::enter, "competition", fillMatchHooks);
static const ShellStep kRelease(FrontEndExit::season, "season",
                                [] { CompetitionControl::get().releaseSeason(); });

} // namespace TM
