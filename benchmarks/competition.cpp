/*
 * Measures the building of team sheets and three costs of a championship: one match, the whole
 * season, and building the season again. loadWorld() has to come first, then startChampionship(),
 * and simulateAll() plays whatever fixtures are left.
 */
#include "db/database.h"
#include "file/config.h"
#include "hot_path.h"
#include "match/line_up/sheet.h"
#include "system/random.h"
#include "system/settings.h"
#include "tm/bridge/team_sheets.h"
#include "tm/control/control.h"
#include "tm/modes/quor.h"

static void loadWorld()
{
    CONFIG_load({});
    DB::LoadFrontEndDatabases();
}

static void startChampionship()
{
    // The same seed each time makes every championship start from the same random state. A
    // competition that still runs is ended before the new one is set up.
    RAND_seed(7);
    TM::CompetitionControl::get().end();
    TM::Quor::get().resetTeamList();
    TM::Quor::get().setUserTeams(std::array{1354});
    TM::Quor::get().start();
}

static void simulateAll()
{
    TM::Season& season = *TM::CompetitionControl::get().season();
    TM::FixtureInfo info;
    // The loop ends only because playNext() moves the position on, until it equals the number of
    // fixtures.
    while (season.position() < int(season.fixtureCount()))
        season.playNext(season.position(), info);
}

HOT_PATH("competition: both team sheets", at_most(2, "ms"))
{
    loadWorld();
    for (auto _ : state)
        TM::buildTeamSheets(VAR_getint("HOME_TEAM"), VAR_getint("AWAY_TEAM"));
}

HOT_PATH("competition: a simulated match with its players", at_most(0.3, "ms"))
{
    loadWorld();
    startChampionship();
    TM::Season* season = TM::CompetitionControl::get().season();
    TM::FixtureInfo info;
    for (auto _ : state)
    {
        if (season->position() == int(season->fixtureCount()))
        {
            // The fixtures are used up, so a new championship is started with the clock stopped.
            // The season must be fetched again, because the old pointer belongs to the competition
            // that was just ended.
            state.PauseTiming();
            startChampionship();
            season = TM::CompetitionControl::get().season();
            state.ResumeTiming();
        }
        season->playNext(season->position(), info);
    }
    TM::CompetitionControl::get().end();
}

HOT_PATH("competition: a championship", at_most(150, "ms"))
{
    loadWorld();
    for (auto _ : state)
    {
        startChampionship();
        simulateAll();
    }
    TM::CompetitionControl::get().end();
}

HOT_PATH("competition: the season built again with all its results", at_most(1, "ms"))
{
    loadWorld();
    startChampionship();
    // The fixtures are played before the loop, so that there are results to build from.
    simulateAll();
    TM::CompetitionControl& control = TM::CompetitionControl::get();
    for (auto _ : state)
    {
        control.releaseSeason();
        control.createSeason();
    }
    control.end();
}
