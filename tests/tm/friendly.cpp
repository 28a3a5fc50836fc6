/*
 * Takes a friendly from the front end into the match and back. The chosen teams go through the
 * competition control into the team sheets; after the match its statistics become team reports and
 * entries in the profiles of both sides. Match, sheets, profiles and control are shared by the
 * whole process, so the fixture puts them in order around each test.
 */
#include "gui/front_end.h"
#include "match/core/match.h"
#include "match/line_up/sheet.h"
#include "match/rules/state.h"
#include "save/profiles.h"
#include "system/settings.h"
#include "tm/bridge/match_set_up.h"
#include "tm/bridge/results.h"
#include "tm/control/control.h"

namespace
{

class Friendly : public FrontEndTest
{
protected:
    void SetUp() override
    {
        FrontEndTest::SetUp();
        // Sheets left from another test would otherwise count as built for this match.
        TEAMSHEET_store().sheetsBuilt = false;
        match().shootout = {};
        auto& profiles = GUI::ProfileManager::Get().Profiles();
        profiles.assign(2, {});
        // One profile for each side, so that a result has both a winner and a loser to be written
        // to.
        profiles[0].controllerSide = 0;
        profiles[1].controllerSide = 1;
    }
    void TearDown() override
    {
        GUI::ProfileManager::Get().Profiles().clear();
        match().statistics = {};
        match().shootout = {};
        FrontEndTest::TearDown();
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
    // The control still holds the first friendly, so the new pair is not taken; only after end()
    // does a start bring other teams.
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
    // 70 minutes and 30 seconds count as 70: begun minutes are cut.
    statistics.bookings.add({.team = 1, .red = true, .playerId = sentOff, .seconds = 70 * 60 + 30});
    statistics.substitutions.add({.seconds = 60 * 60, .outId = goesOff, .inId = comesOn});
    EXPECT_EQ(TM::minutesPlayed(1, 3), 70);
    EXPECT_EQ(TM::minutesPlayed(0, 10), 60);
    EXPECT_EQ(TM::minutesPlayed(1, 12), 0);
    // He came on at 60:00 and goes at 60:20. Cutting would give 0 minutes, as for someone who
    // didn't play, so at least 1 is counted.
    statistics.bookings.add({.red = true, .playerId = comesOn, .seconds = 60 * 60 + 20});
    EXPECT_EQ(TM::minutesPlayed(0, 11), 1) << "the season would lose his card";
    // Takes this card back, so that the records below see just the one of the away side.
    statistics.bookings.count--;

    const TM::MatchTeamReport away = TM::teamMatchReport(1, TM::matchWinner());
    EXPECT_EQ(away.away.lost, 1);
    EXPECT_EQ(away.redCards, 1);
    // The fouls of one side are those won by the other.
    EXPECT_EQ(TM::teamMatchReport(0, 0).foulsWon, 7);

    // The same statistics are recorded here and once more on the return, hence 2 wins, 2 losses
    // and 2 red cards from one set of figures.
    TM::recordBeforePlayingAgain(); // both matches count
    TM::returnFromMatch();
    const auto& profiles = GUI::ProfileManager::Get().Profiles();
    EXPECT_EQ(profiles[0].statistics.wins, 2);
    EXPECT_EQ(profiles[0].statistics.bestWin.otherTeam, 1318);
    EXPECT_EQ(profiles[1].statistics.losses, 2);
    EXPECT_EQ(profiles[1].statistics.redCards, 2);

    // Neither a situation nor a practice is a match for the records.
    VAR_setint("FRIENDLY_MODE", 2);
    TM::returnFromMatch();
    // Back to 0, so that the next return is kept out of the records by the practice mode alone.
    VAR_setint("FRIENDLY_MODE", 0);
    match().state.practiceMode = PracticeMode::freePlay;
    TM::returnFromMatch();
    match().state.practiceMode = PracticeMode::none;
    EXPECT_EQ(profiles[0].statistics.games, 2);
}
