#include "db/select.h"
#include "db/update.h"
#include "gui/front_end.h"
#include "match/core/match.h"
#include "match/line_up/sheet.h"
#include "match/line_up/squad.h"
#include "match/rules/state.h"
#include "save/save_folder.h"
#include "save/saved_files.h"
#include "save/squads.h"
#include "shell/moments.h"
#include "system/settings.h"
#include "tm/bridge/match_set_up.h"
#include "tm/bridge/results.h"
#include "tm/control/control.h"
#include "tm/control/random.h"
#include "tm/control/season_file.h"
#include "tm/control/season_image.h"
#include "tm/modes/dream_match.h"
#include "tm/modes/home_and_away.h"
#include "tm/modes/quor.h"
#include "tm/people/injuries.h"
#include "tm/people/match_rating.h"
#include "tm/people/morale.h"
#include "tm/people/simulated_match.h"
#include "tm/people/statistics.h"
#include "tm/season/match_type.h"
#include "tm/season/participants.h"
#include "tm/season/results.h"

namespace
{

class Competition : public FrontEndTest
{
protected:
    void SetUp() override
    {
        FrontEndTest::SetUp();
        TM::Random::get() = {}; // the same news of the world, whatever ran before
        TEAMSHEET_store().sheetsBuilt = false;
    }
    void TearDown() override
    {
        TM::Morale::get().reset();
        match().statistics = {};
        match().shootout = {};
        FrontEndTest::TearDown();
    }

    // The road of a match that people play, without playing it.
    static void playMatch(int homeGoals, int awayGoals, ExitReason reason = ExitReason::matchOver)
    {
        TM::CompetitionControl& control = TM::CompetitionControl::get();
        TM::startCompetitionFromFrontEnd();
        control.releaseSeason();
        EXPECT_EQ(control.season(), nullptr);
        match().statistics = {};
        match().statistics.teams[0].goals = homeGoals;
        match().statistics.teams[1].goals = awayGoals;
        BE_exitReason = reason;
        control.createSeason();
        TM::returnFromMatch();
    }
};

TM::Fixture secondLeg(int home, int away, int firstHome, int firstAway, int homeShootout = 0,
                      int awayShootout = 0)
{
    TM::Fixture fixture;
    fixture.tieKind = TM::TieKind::twoLegs;
    fixture.leg = 2;
    fixture.homeGoals = home;
    fixture.awayGoals = away;
    fixture.firstLegHomeGoals = firstHome;
    fixture.firstLegAwayGoals = firstAway;
    fixture.homeShootout = homeShootout;
    fixture.awayShootout = awayShootout;
    return fixture;
}

} // namespace

TEST(Season, decidesTiesByGoalsThenAwayGoalsThenPenalties)
{
    const struct
    {
        TM::Fixture fixture;
        TM::Winner winner;                                   // by the sides of the first leg
    } kCases[] = {{secondLeg(2, 0, 1, 1), TM::Winner::away}, // 1-3
                  {secondLeg(1, 1, 0, 0), TM::Winner::home}, // the away goal
                  {secondLeg(1, 1, 1, 1, 4, 3), TM::Winner::away},
                  // 2-2 in all and no away goals: whoever gave up the second leg is out
                  {secondLeg(2, 0, 2, 0), TM::Winner::away},
                  {secondLeg(0, 2, 0, 2), TM::Winner::home}};
    for (const auto& expected : kCases)
    {
        TM::Fixture fixture = expected.fixture;
        TM::setWinner(fixture);
        EXPECT_EQ(fixture.winner, expected.winner) << &expected - kCases;
    }
}

TEST(Season, ranksByPointsThenByItsRules)
{
    TM::SeasonGroup group;
    group.teamIds = {1, 2, 3, 4};
    group.setTeamCount(4);
    group.tieBreaks = {TM::TieBreak::goalDifference, TM::TieBreak::headToHeadPoints};
    TM::TeamSeasonRecord home, away;
    const auto play = [&](int one, int other, int goals, int otherGoals)
    {
        TM::Fixture fixture;
        fixture.homeTeamId = one;
        fixture.awayTeamId = other;
        fixture.homeGoals = goals;
        fixture.awayGoals = otherGoals;
        TM::recordGroupResult(group, fixture, home, away);
    };
    TM::rankGroup(group);
    EXPECT_EQ(group.rankOrder, (std::vector{1, 2, 3, 0})); // level teams keep a fixed order
    play(1, 2, 0, 1);
    play(3, 4, 2, 0);
    play(1, 3, 1, 0);
    play(4, 2, 1, 0);
    // All have three points: 3 has the best goal difference, 1 and 2 none, and 2 has beaten 1.
    TM::rankGroup(group);
    EXPECT_EQ(group.rankOrder, (std::vector{2, 1, 0, 3}));
    EXPECT_EQ(group.standings[1].awayGoalsFor, 1);
}

TEST(Season, drawsTheSameNumbersFromTheSameSeeds)
{
    TM::Random random;
    random.seed(std::array<std::uint32_t, 36>{});
    EXPECT_EQ(random.next(TM::RandomStream::results), 0u);
    EXPECT_EQ(random.next(TM::RandomStream::results), 1u);
    EXPECT_EQ(random.drawCount(TM::RandomStream::draws), 0);
}

TEST(Season, ratesAPlayersMatch)
{
    TM::RatingCriteria criteria;
    criteria.counts = {1, 91, 1, 3, 2, 1, 0, 20, 15, 5, 0, 5, 3, 0, 1};
    EXPECT_EQ(TM::ratePlayer(criteria), 4);
}

TEST_F(Competition, playsAUsersMatchAndGoesOn)
{
    constexpr int team = 1335;
    TM::CompetitionControl& control = TM::CompetitionControl::get();
    TM::Quor::get().setUserTeams(std::array{team});
    ASSERT_TRUE(TM::Quor::get().start());
    TM::FixtureInfo first;
    ASSERT_EQ(control.nextFixture(first), TM::Advance::userMatch);
    TM::FixtureInfo next;
    ASSERT_TRUE(TM::TMFE_nextUnplayedFixtureOfTeam(next, team));
    EXPECT_NE(TM::TMFE_matchKind(next), MatchType::friendly);
    EXPECT_GE(next.schedulePosition, first.schedulePosition);
    EXPECT_FALSE(TM::TMFE_nextUnplayedFixtureOfTeam(next, 1));
    EXPECT_GT(TM::TMFE_participatingTeams().size(), TM::Quor::kFinalists);
    const int position = first.schedulePosition;
    const auto past = [&]
    {
        std::vector<TM::StoredResult> results;
        for (int i = 0; i < position; i++)
            results.push_back(control.season()->at(i).stored());
        return results;
    };
    const auto before = past();

    playMatch(3, 1);
    EXPECT_EQ(past(), before);
    const TM::Fixture& played = control.season()->at(position);
    EXPECT_EQ(played.homeGoals, 3);
    EXPECT_EQ(played.winner, TM::Winner::home);
    EXPECT_EQ(TEAMSHEET_get(0).teamId, first.homeTeamId);
    EXPECT_EQ(control.season()->leagueRecord(first.homeTeamId).all.points, 3);

    // Who leaves a match loses it, and doesn't win by it in his profile if he played for the other side.
    TM::FixtureInfo second;
    ASSERT_EQ(control.nextFixture(second), TM::Advance::userMatch);
    auto& profiles = GUI::ProfileManager::Get().Profiles();
    profiles.assign(1, {});
    profiles[0].controllerSide = TM::exitSide = second.homeIsUser;
    const auto defeats = []
    {
        const DB::RowSet row = DB::Select("teamstats", {"teamid", team});
        return row.GetFirstIntByName("homegameslost") + row.GetFirstIntByName("awaygameslost");
    };
    const int defeatsBefore = defeats();
    playMatch(5, 5, ExitReason::frontEnd);
    EXPECT_EQ(defeats(), defeatsBefore + 1);
    EXPECT_EQ(profiles[0].statistics.games, 0);
    profiles.clear();
    const TM::Fixture& left = control.season()->at(second.schedulePosition);
    EXPECT_EQ(left.homeIsUser ? left.homeGoals : left.awayGoals, 0);
    EXPECT_EQ(left.homeIsUser ? left.awayGoals : left.homeGoals, 2);
}

// The menus ask for the next match until there is none up to the chosen one.
TEST_F(Competition, injuresAndHealsNobodyWhileNothingIsPlayed)
{
    TM::Quor::get().setUserTeams(std::array{1335});
    ASSERT_TRUE(TM::Quor::get().start());
    TM::Season& season = *TM::CompetitionControl::get().season();
    TM::FixtureInfo info;
    while (!TM::isFriendly(season.at(season.position()).stageType)) // follows a break with training
        ASSERT_TRUE(season.playNext(season.position(), info));
    const auto injured = [] {
        return DB::Select(DB::Selection::AllRows("playerstasis"), DB::FieldIntNe("injurydaysout", 0)).Count();
    };
    const std::size_t before = injured();
    for (int i = 0; i < 10; i++)
        EXPECT_FALSE(season.playNext(season.position() - 1, info));
    TM::CompetitionControl::get().releaseSeason(); // as for each match that people play
    TM::CompetitionControl::get().createSeason();
    EXPECT_GT(before, 0u);
    EXPECT_EQ(injured(), before);
}

TEST_F(Competition, playsTwoLegsWithSidesExchanged)
{
    TM::HomeAndAway& tie = TM::HomeAndAway::get();
    VAR_setint("FRIENDLY_MODE", 4);
    tie.setTeams(1354, 1335);
    ASSERT_TRUE(tie.startTie());
    auto& profiles = GUI::ProfileManager::Get().Profiles();
    profiles.assign(3, {}); // two opponents, and one who doesn't play
    profiles[0].controllerSide = GUI::UserProfile::kHome;
    profiles[1].controllerSide = GUI::UserProfile::kAway;
    playMatch(2, 1);
    EXPECT_EQ(VAR_getint("OPTIONS/LEG"), 0);
    EXPECT_TRUE(TM::HomeAndAway::isSecondLegDue());
    VAR_setint("HOME_TEAM", 1354);
    VAR_setint("AWAY_TEAM", 1335);
    TM::HomeAndAway::prepareSecondLeg();
    EXPECT_EQ(VAR_getint("HOME_TEAM"), 1335);
    playMatch(1, 0);
    EXPECT_EQ(TEAMSHEET_get(0).teamId, 1335);
    EXPECT_EQ(TEAMSHEET_get(0).firstLegGoals, 1);
    EXPECT_EQ(VAR_getint("OPTIONS/TIEMODE"), 4);
    EXPECT_FALSE(TM::HomeAndAway::isSecondLegDue());
    EXPECT_EQ(VAR_getint("FRIENDLY_MODE"), 0);
    // 2-2 in all, and the team that began away has scored there.
    EXPECT_EQ(TM::CompetitionControl::get().season()->winnerOfTie(0), 1335);

    const int expectedGoals[][2] = {{2, 2}, {2, 2}, {0, 0}}, expectedWins[] = {1, 1, 0};
    for (std::size_t i = 0; i < profiles.size(); i++)
    {
        EXPECT_EQ(profiles[i].statistics.goalsFor, expectedGoals[i][0]) << i;
        EXPECT_EQ(profiles[i].statistics.goalsAgainst, expectedGoals[i][1]) << i;
        EXPECT_EQ(profiles[i].statistics.wins, expectedWins[i]) << i;
    }
    profiles.clear();
}

TEST_F(Competition, keepsADreamMatchOutOfTheSavedSquads)
{
    const SaveFolder folder;
    constexpr int kDreamTeam = TM::DreamMatch::kFirstTeam;
    const auto dreamTeams = [] { return DB::Select("teams", {"teamid", kDreamTeam}).Count(); };
    TM::DreamMatch::get().buildSquads();
    ASSERT_EQ(dreamTeams(), 1u);
    Quor::MarkSquadsChanged();
    TM::noteChangesOfMatch();
    for (const ShellStep<FrontEndEntry>* step : ShellStep<FrontEndEntry>::all())
        if (step->place() >= FrontEndEntry::modes)
            step->run();
    SAVE_waitForWrites();
    const std::string saved = GUI::GuioStatus::Get().FindFirst(SaveType::rosters)->fileName;
    DB::ResetAllTables();
    ASSERT_TRUE(GUI::GUIO::Get().LoadFile(saved));
    EXPECT_EQ(dreamTeams(), 0u);
}

TEST_F(Competition, refusesWhatItDoesNotKnow)
{
    TM::CompetitionControl& control = TM::CompetitionControl::get();
    control.setMode("tournament");
    EXPECT_FALSE(control.start(4711, std::array{1354}));
    control.setMode("season");
    EXPECT_FALSE(control.start(13, std::array{1354})); // a league of clubs, which this world doesn't have
    EXPECT_FALSE(control.isStarted());
    TM::Quor::get().setUserTeams(std::array{1354});
    EXPECT_TRUE(TM::Quor::get().start());
}

// It plays no qualifiers, so nobody could choose the opponent before the match is due.
TEST_F(Competition, drawsAnOpponentForTheHostsFriendly)
{
    TM::Quor::get().setUserTeams(std::array{TM::Quor::kHost});
    ASSERT_TRUE(TM::Quor::get().start());
    TM::FixtureInfo first;
    ASSERT_TRUE(TM::TMFE_nextUserFixture(first));
    EXPECT_EQ(TM::TMFE_matchKind(first), MatchType::friendly);
    EXPECT_EQ(first.homeTeamId, TM::Quor::kHost);
}

TEST_F(Competition, leavesTheSquadsAsTheUserHadThem)
{
    const auto shirt = [] {
        return DB::Select("teamplayerlinks", {"teamid", 1354}).GetIntByName(0, "jerseynumber");
    };
    DB::FieldRef::FromTable("teamplayerlinks", {"teamid", 1354}).Apply({DB::ColumnSet("jerseynumber", 77)});
    TM::Quor::get().setUserTeams(std::array{1354});
    ASSERT_TRUE(TM::Quor::get().start());
    EXPECT_TRUE(GUI::GuioStatus::Get().FindLastSeason());
    DB::FieldRef::FromTable("teamplayerlinks", {"teamid", 1354}).Apply({DB::ColumnSet("jerseynumber", 5)});
    TM::CompetitionControl::get().end();
    EXPECT_EQ(shirt(), 77);
    EXPECT_FALSE(GUI::GuioStatus::Get().FindLastSeason());
}

TEST_F(Competition, refusesDamagedImagesAndPlaysOn)
{
    TM::Quor::get().setUserTeams(std::array{1354});
    ASSERT_TRUE(TM::Quor::get().start());
    const auto image = TM::saveSeason();
    ASSERT_TRUE(image);
    EXPECT_FALSE(TM::describeSeason(*image).empty());
    const int position = TM::CompetitionControl::get().season()->position();
    const auto nextNumber = []
    {
        TM::Random random = TM::Random::get();
        return random.next(TM::RandomStream::results);
    };
    const std::uint32_t number = nextNumber();
    constexpr std::size_t country = 5708, morale = 13684, dayOfLastMatch = 13696;
    for (const std::size_t at : {std::size_t(36), std::size_t(48), std::size_t(692), std::size_t(23188),
                                 country, morale, dayOfLastMatch})
    {
        auto damaged = *image;
        std::fill_n(damaged.begin() + std::ptrdiff_t(at), 4, std::byte(0x7F));
        EXPECT_FALSE(TM::loadSeason(damaged, "damaged")) << at;
        EXPECT_EQ(TM::CompetitionControl::get().season()->position(), position);
        EXPECT_EQ(nextNumber(), number) << at;
    }
    EXPECT_FALSE(TM::loadSeason(std::span(*image).first(1000), "cut"));
    EXPECT_TRUE(TM::loadSeason(*image, "whole"));
}

TEST_F(Competition, bansForOneMatch)
{
    constexpr int team = 1354;
    const int player = DB::Select("teamplayerlinks", {"teamid", team}).GetIntByName(4, "playerid");
    VAR_setint("OPTIONS/SUSPENSIONS", 1);
    // Returns whether he may play the next match after one with this report, in which he also served any ban.
    const auto playsAfter = [&](const TM::MatchPlayerReport& report)
    {
        TM::serveSuspensions(team);
        TM::updatePlayerStats(report);
        return LINEUP_isPlayerAvailable(player);
    };
    const TM::MatchPlayerReport booked{.playerId = player, .minutes = 70, .yellowCard = true},
        sentOff{.playerId = player, .minutes = 70, .redCard = true}, missing{.playerId = player};
    for (int times = 0; times < 2; times++)
    {
        EXPECT_TRUE(playsAfter(booked));
        EXPECT_FALSE(playsAfter(booked));
        EXPECT_TRUE(playsAfter(missing));
        EXPECT_FALSE(playsAfter(sentOff));
        EXPECT_TRUE(playsAfter(missing));
    }
    EXPECT_TRUE(playsAfter({.playerId = player, .minutes = 0, .redCard = true}));
}

TEST_F(Competition, letsNoKeeperShootInSimulatedMatches)
{
    constexpr int team = 1354;
    TM::Quor::get().setUserTeams(std::array{team});
    ASSERT_TRUE(TM::Quor::get().start());
    TM::Fixture fixture;
    fixture.homeTeamId = team;
    fixture.awayTeamId = 1335;
    fixture.homeGoals = 2;
    for (int i = 0; i < 60; i++)
        TM::recordSimulatedMatch(fixture);
    int keepers = 0, keepersShots = 0, outfieldShots = 0;
    const DB::RowSet squad = DB::Select("teamplayerlinks", {"teamid", team});
    for (std::size_t row = 0; row < squad.Count(); row++)
    {
        const int player = squad.GetIntByName(row, "playerid");
        const DB::RowSet statistics = DB::Select("playerstats", {"playerid", player});
        const int shots = statistics.GetFirstIntByName("shots");
        const bool isKeeper = DB::FindRecord("players", "playerid", player)->Int("preferredposition1") == 0;
        keepers += isKeeper;
        (isKeeper ? keepersShots : outfieldShots) += shots;
        EXPECT_LE(statistics.GetFirstIntByName("goals"), statistics.GetFirstIntByName("shotsontarget"));
    }
    EXPECT_GE(keepers, 2);
    EXPECT_EQ(keepersShots, 0);
    EXPECT_GT(outfieldShots, 60);
    EXPECT_EQ(DB::Select("teamstats", {"teamid", team}).GetFirstIntByName("shotsattempted"), outfieldShots);
}

TEST_F(Competition, keepsMoraleWithinItsScale)
{
    constexpr int team = 1354, opponent = 1335;
    TM::Morale& morale = TM::Morale::get();
    morale.reset();
    morale.initTeam(team);
    TM::MoraleTeam& own = morale.teams[0];
    own.morale[0][0] = 3;
    own.morale[0][1] = 27;
    const int sad = own.players[0].playerId, happy = own.players[1].playerId;
    morale.startMatch(team, opponent);
    for (int i = 0; i < 3; i++)
    {
        morale.addEvent(sad, TM::kMoraleSentOff);
        morale.addEvent(happy, TM::kMoraleGoal + 3);
    }
    morale.endMatch({});
    EXPECT_EQ(own.latestMorale(0), 2);
    EXPECT_EQ(own.latestMorale(1), 28);
    EXPECT_FALSE(morale.valueOf(opponent, sad));
}
