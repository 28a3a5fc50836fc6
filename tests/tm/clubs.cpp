// Leagues and careers of clubs, which the game's own world doesn't have, in a small country of the test's
// own.

#include "db/database.h"
#include "file/archive.h"
#include "file/config.h"
#include "file/files.h"
#include "file/folder.h"
#include "forge/competition/compiler.h"
#include "system/random.h"
#include "tm/control/control.h"
#include "tm/control/team_select.h"

#include <gtest/gtest.h>

namespace
{

// Four clubs meet twice each in the league, which makes 12 matches. The cup adds 3: two
// semi-finals, whose winners pass to group 2, and the final.
constexpr const char* kCountry = R"(
competition
kind 0
ranking goal_difference goals lots
group 1 league
    stage 0
    teams 4
    take 4 from 0
    legs 2
    days from 2002-08-17 every 7

competition
kind 4
group 4 cup_round
    round semi_finals
    stage 0
    teams 4
    take 4 from 0
    pass_on to 2
    days 2002-09-18
group 2 tie
    round final
    stage 1
    teams 2
    days 2002-10-02
)";
constexpr int kLeagueKey = 1, kCupKey = 215; // of the country whose file is denmark.trm
constexpr std::array kClubs{1354, 1335, 1318, 1320};

// Gives each test a country with a league and a cup, reached through an archive that stands in for
// the game's file, and clears the global competition and tables again afterwards.
class Clubs : public testing::Test
{
protected:
    void SetUp() override
    {
        CONFIG_load({});
        DB::LoadFrontEndDatabases();
        // A fixed seed makes draws and results the same on each run.
        RAND_seed(5);
        m_folder.write("country.txt", std::string(kCountry));
        // The text is compiled and packed under the country's usual path, so that once the archive
        // is open the competition control finds it like any other file.
        const Forge::Place place(m_folder.path(""), m_folder.path(""));
        const std::string archive = m_folder.write(
            "country.big",
            BIG_build(std::vector<ArchiveSource>{
                {"data/cmn/fe/denmark.trm", Forge::compileCompetitions(place, "country.txt")}}));
        m_archive = APP_openresolved(archive);
        // The control is one for the whole process and might still hold a competition of an
        // earlier test.
        TM::CompetitionControl::get().end();
    }
    void TearDown() override
    {
        // The competition ends first, while the archive and the tables it was built from are still
        // there.
        TM::CompetitionControl::get().end();
        FILE_closebig(m_archive);
        DB::ResetAllTables();
    }

    // The mode decides what is played: "season" has the league alone, "career" the cup too. The
    // mode and the selection must be set before the start. The result may be null, so callers
    // check it before use.
    static TM::Season* start(std::string_view mode)
    {
        TM::CompetitionControl& control = TM::CompetitionControl::get();
        control.setMode(mode);
        TM::TeamSelect::get().setGroup(0, kLeagueKey, kClubs);
        TM::TeamSelect::get().selectionValid = true;
        // The selection holds all four clubs, but only the first is handed over here.
        EXPECT_TRUE(control.start(kLeagueKey, std::span(kClubs).first(1)));
        return control.season();
    }

private:
    const TestFolder m_folder;
    const StoredArchive* m_archive = nullptr;
};

} // namespace

TEST_F(Clubs, playALeague)
{
    TM::Season* const season = start("season");
    ASSERT_TRUE(season);
    EXPECT_EQ(season->fixtureCount(), 12u);
    season->playToEnd();
    TM::FixtureInfo last;
    // One match is still left after playToEnd; with it every club has met 3 others twice, the 6
    // matches checked below.
    EXPECT_TRUE(season->simulateCurrent(last));
    const auto leader = season->tableRow(0, 0), second = season->tableRow(0, 1);
    ASSERT_TRUE(leader && second);
    EXPECT_EQ(leader->played, 6);
    EXPECT_GE(leader->points, second->points);
    EXPECT_EQ(season->userGroupWinner(), leader->teamId);
}

TEST_F(Clubs, playACareerWithACup)
{
    TM::Season* const season = start("career");
    ASSERT_TRUE(season);
    // The 12 of the league and the 3 of the cup.
    EXPECT_EQ(season->fixtureCount(), 15u);
    const TM::TmControlImpl& definition = TM::CompetitionControl::get().definition();
    ASSERT_EQ(definition.competitions.size(), 2u);
    EXPECT_EQ(definition.competitions[1].kind, 4);
    EXPECT_EQ(TM::TeamSelect::get().countryCompetitions[1], kCupKey);
    TM::FixtureInfo info;
    bool cupMatches = false;
    // Ends only because playNext moves the position on.
    while (season->position() < int(season->fixtureCount()))
    {
        season->playNext(season->position(), info);
        TM::CompetitionControl::get().setFixtureKind(info);
        EXPECT_EQ(info.competitionKind, info.competitionIndex ? 4 : 0);
        // Without this the loop would also pass if no cup match ever came up.
        cupMatches |= info.competitionIndex == 1;
    }
    EXPECT_TRUE(cupMatches);
    // The winner must be one of the four; an answer that names no club would count 0.
    EXPECT_EQ(std::ranges::count(kClubs, season->winnerOfTie(1)), 1);
}
