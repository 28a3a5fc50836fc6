#include "db/database.h"
#include "file/config.h"
#include "match/core/match.h"
#include "match/line_up/sheet.h"
#include "system/settings.h"
#include "tm/bridge/match_set_up.h"
#include "tm/bridge/results.h"
#include "tm/control/control.h"

#include <gtest/gtest.h>

namespace
{

std::vector<TM::MatchTeamReport> g_reports;
std::optional<TM::ProfileHooks::Accomplishment> g_accomplishment;

class Friendly : public testing::Test
{
protected:
    void SetUp() override
    {
        CONFIG_load({});
        DB::LoadFrontEndDatabases();
        DB::SetLanguageDatabase("data/cmn/fe/eng.db");
        TM::CompetitionControl::get().end();
        TEAMSHEET_store().sheetsBuilt = false;
        g_reports.clear();
        g_accomplishment.reset();
        TM::PROFILE_hooks = {[](int, const TM::MatchTeamReport& report) { g_reports.push_back(report); },
                             [](const TM::ProfileHooks::Accomplishment& match) { g_accomplishment = match; }};
    }
    void TearDown() override
    {
        TM::PROFILE_hooks = {};
        TM::CompetitionControl::get().end();
        match().statistics = {};
        CONFIG_load({});
    }

    static void leaveFrontEnd(int home, int away)
    {
        TM::CompetitionControl::get().start(TM::kSingleMatchKey, std::array{home, away});
        TM::startCompetitionFromFrontEnd();
    }
};

} // namespace

TEST_F(Friendly, takesTheTeamsThatWereChosenUntilItEnds)
{
    leaveFrontEnd(1335, 1318);
    EXPECT_EQ(TEAMSHEET_get(0).teamId, 1335);
    EXPECT_EQ(TEAMSHEET_get(1).teamId, 1318);
    constexpr int askForDecider = 3;
    EXPECT_EQ(VAR_getint("OPTIONS/TIEMODE"), askForDecider);

    TM::returnFromMatch();
    EXPECT_FALSE(TEAMSHEET_store().sheetsBuilt);
    leaveFrontEnd(1320, 1321); // played again: the same teams
    EXPECT_EQ(TEAMSHEET_get(0).teamId, 1335);

    TM::returnFromMatch();
    TM::CompetitionControl::get().end();
    leaveFrontEnd(1320, 1321);
    EXPECT_EQ(TEAMSHEET_get(0).teamId, 1320);
}

TEST_F(Friendly, reportsWhatTheMatchHasCounted)
{
    leaveFrontEnd(1335, 1318);
    MatchStatistics& statistics = match().statistics;
    statistics = {};
    statistics.teams[0].goals = 2;
    statistics.teams[1].goals = 1;
    statistics.teams[1].fouls = 7;
    const int sentOff = TEAMSHEET_get(1).players[3].playerId, goesOff = TEAMSHEET_get(0).players[10].playerId,
              comesOn = TEAMSHEET_get(0).players[11].playerId;
    statistics.bookings.add({.team = 1, .red = true, .playerId = sentOff, .seconds = 70 * 60 + 30});
    statistics.substitutions.add({.seconds = 60 * 60, .outId = goesOff, .inId = comesOn});
    EXPECT_EQ(TM::minutesPlayed(1, 3), 70);
    EXPECT_EQ(TM::minutesPlayed(0, 10), 60);
    EXPECT_EQ(TM::minutesPlayed(1, 12), 0);

    TM::returnFromMatch();
    ASSERT_EQ(g_reports.size(), 2u);
    EXPECT_EQ(g_reports[0].home.won, 1);
    EXPECT_EQ(g_reports[0].home.goalsConceded, 1);
    EXPECT_EQ(g_reports[0].foulsWon, 7);
    EXPECT_EQ(g_reports[1].away.lost, 1);
    EXPECT_EQ(g_reports[1].redCards, 1);
    ASSERT_TRUE(g_accomplishment);
    EXPECT_EQ(g_accomplishment->homeTeamId, 1335);
    EXPECT_EQ(g_accomplishment->homeGoals, 2);

    // A situation is no match for the records.
    g_reports.clear();
    VAR_setint("FRIENDLY_MODE", 2);
    TM::returnFromMatch();
    EXPECT_TRUE(g_reports.empty());
}
