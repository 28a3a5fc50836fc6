// The championship through the requests of its screens, without the screens.

#include "../save/save_folder.h"
#include "db/select.h"
#include "db/update.h"
#include "gui/front_end.h"
#include "gui/host/language.h"
#include "gui/team_sheet/automatic_squad.h"
#include "lab/menu/season_state.h"
#include "match/core/match.h"
#include "match/core/player.h"
#include "match/line_up/sheet.h"
#include "match/line_up/squad.h"
#include "save/options.h"
#include "save/saved_files.h"
#include "save/squads.h"
#include "system/settings.h"
#include "tm/bridge/match_set_up.h"
#include "tm/bridge/results.h"
#include "tm/control/control.h"
#include "tm/control/season_image.h"
#include "tm/modes/quor.h"
#include "tm/people/ratings.h"

#include <map>
#include <set>

namespace
{

constexpr int kTeam = 1335;

class Championship : public FrontEndTest
{
protected:
    void SetUp() override
    {
        FrontEndTest::SetUp();
        TEAMSHEET_store().sheetsBuilt = false;
    }
    void TearDown() override
    {
        send("quor_commit_changes");
        GUI::GuioStatus::Get().RemoveType(SaveType::rosters);
        match().statistics = {};
        FrontEndTest::TearDown();
    }

    static TM::FixtureInfo nextMatch()
    {
        TM::FixtureInfo next;
        EXPECT_EQ(TM::CompetitionControl::get().nextFixture(next), TM::Advance::userMatch);
        return next;
    }
    static void setDaysOut(int player, int days)
    {
        DB::FieldRef::FromKeyedTable("playerstasis", {"playerid", player})
            .Apply({DB::ColumnSet("injurydaysout", days), DB::ColumnSet("injurytype", days > 0)});
    }
    // The road of a match that people play, without playing it.
    static void playMatch(int homeGoals, int awayGoals)
    {
        EXPECT_TRUE(TM::startCompetitionFromFrontEnd());
        TM::CompetitionControl::get().releaseSeason();
        match().statistics = {};
        match().statistics.teams[0].goals = homeGoals;
        match().statistics.teams[1].goals = awayGoals;
        BE_exitReason = ExitReason::matchOver;
        TM::CompetitionControl::get().createSeason();
        TM::returnFromMatch();
    }
};

std::string sidesOf(const TM::FixtureInfo& fixture)
{
    return "home=" + std::to_string(fixture.homeTeamId) + "&away=" + std::to_string(fixture.awayTeamId);
}

// The players in the first rows of a table.
std::set<int> idsInTable(const FeArgs& table, int rows)
{
    std::set<int> ids;
    for (int row = 0; row < rows; ++row)
        ids.insert(FEARGS_getInt(table, "playerId" + std::to_string(row)));
    return ids;
}

int positionOf(int player)
{
    return DB::Select("teamplayerlinks", {"playerid", player}).GetFirstIntByName("position");
}

} // namespace

// Menus, team sheets, season and files agree on who plays, whatever was done in between.
TEST_F(Championship, teamsLineUpsAndFilesFitTogether)
{
    const SaveFolder folder;
    // The player's own squads, not saved yet, and a friendly that no reset has followed
    const auto ownNumber = []
    {
        return DB::Select("teamplayerlinks", DB::Condition("teamid", kTeam).And("position", 0))
            .GetFirstIntByName("jerseynumber");
    };
    DB::FieldRef::FromTable("teamplayerlinks", DB::Condition("teamid", kTeam).And("position", 0))
        .Apply({DB::ColumnSet("jerseynumber", 77)});
    Quor::MarkSquadsChanged();
    TM::CompetitionControl& control = TM::CompetitionControl::get();
    control.start(TM::kSingleMatchKey, std::array{1354, 1318});

    send("load_new_quor_tournament");
    EXPECT_NE(ownNumber(), 77);
    send("start_quor_mode", "numUserTeams=1&teamId0=" + std::to_string(kTeam));
    ASSERT_TRUE(control.hasSeason());
    EXPECT_FALSE(TM::Quor::get().start()); // another one is already running

    // The team's screen is open before the first match, which is then simulated.
    const TM::FixtureInfo first = nextMatch();
    send("quor_init_team_mgmt", sidesOf(first));
    ask("prepare_next_user_game");
    send("multithreaded_get_next_user_game");
    const TM::FixtureInfo second = nextMatch();
    ASSERT_NE(sidesOf(second), sidesOf(first));

    // Two players change places for good once the team's screen has made the match's sheets.
    send("quor_init_team_mgmt", sidesOf(second));
    const int side = second.awayTeamId == kTeam, starter = TEAMSHEET_get(side).players[4].playerId;
    const std::span bench = TEAMSHEET_get(side).listed().subspan(11);
    const int substitute = // an outfield player: a keeper would be sent back to the bench
        std::ranges::find_if(bench, [](const TeamSheetPlayer& one) { return one.preferredPosition > 0; })
            ->playerId;
    send("quor_squad_init", "teamId=" + std::to_string(kTeam));
    send("quor_squad_sub", "player1=" + std::to_string(starter) + "&player2=" + std::to_string(substitute));
    EXPECT_EQ(idsInTable(ask("quor_squad_select"), 11).count(substitute), 1u);
    send("quor_squad_commit");
    playMatch(2, 1);
    EXPECT_EQ(TEAMSHEET_get(0).teamId, second.homeTeamId);
    EXPECT_EQ(TEAMSHEET_get(1).teamId, second.awayTeamId);
    EXPECT_EQ(VAR_getint("HOME_TEAM"), second.homeTeamId); // flags and seats go by these
    EXPECT_EQ(VAR_getint("AWAY_TEAM"), second.awayTeamId);
    EXPECT_LT(TEAMSHEET_findById(side, substitute).position, kPositionsOnPitch);
    EXPECT_EQ(control.season()->at(second.schedulePosition).homeGoals, 2);

    // One file for the season, and one for the player's squads
    const std::string next = sidesOf(nextMatch());
    GUI::GUIO::Get().SaveChanges();
    SAVE_waitForWrites();
    std::map<SaveType, std::string> files;
    for (const SavedFile& file : SAVE_list())
        EXPECT_TRUE(files.emplace(file.type, file.name).second) << file.name;
    EXPECT_EQ(files.size(), 2u);
    send("game_mode_reset");
    EXPECT_EQ(ownNumber(), 77);
    DB::ResetAllTables();
    send("loadsave_load", "type=1&file=" + files[SaveType::rosters]);
    EXPECT_EQ(ownNumber(), 77);

    send("loadsave_load", "type=2&file=" + files[SaveType::career]);
    ASSERT_TRUE(control.season());
    EXPECT_EQ(sidesOf(nextMatch()), next);
    EXPECT_EQ(control.season()->at(second.schedulePosition).homeGoals, 2);
    EXPECT_LT(positionOf(substitute), kPositionsOnPitch);

    // The player's squads are deleted during the season, which keeps its own.
    send("loadsave_delete", "type=1&file=" + files[SaveType::rosters]);
    EXPECT_LT(positionOf(substitute), kPositionsOnPitch);
    send("game_mode_reset");
    EXPECT_NE(ownNumber(), 77);
}

TEST_F(Championship, onlyLetsSidesTakePartThatCan)
{
    const auto start = [](const std::vector<int>& teams)
    {
        std::string arguments = "numUserTeams=" + std::to_string(teams.size());
        for (std::size_t i = 0; i < teams.size(); ++i)
            arguments += "&teamId" + std::to_string(i) + "=" + std::to_string(teams[i]);
        send("start_quor_mode", arguments);
        return TM::CompetitionControl::get().hasSeason();
    };
    const std::vector<int> eight = {1354, 1335, 1361, 1342, 1329, 1349, 1356, 1331};
    std::vector<int> nine = eight;
    nine.push_back(1352);
    for (const std::vector<int>& refused : {nine, {}, {kTeam, kTeam}, {kTeam, 4711}})
        EXPECT_FALSE(start(refused)) << refused.size();
    EXPECT_TRUE(start(eight));
    EXPECT_EQ(FEARGS_getInt(ask("get_quor_startup_status"), "percentDone"), 100);
}

TEST_F(Championship, answersWithTheSeasonsTablesTiesAndFixtures)
{
    const struct
    {
        const char *moment, *request, *name, *value;
    } kCases[] = {{"qualifying", "quor_get_round", "roundType", "$2094"},
                  {"qualifying", "quor_336_is_knockout", "knockout", "0"},
                  {"qualifying", "quor_336_info", "ITEMS", "5"},
                  {"qualifying", "inQuorFinal", "inQuorFinal", "0"},
                  {"qualifying", "get_league_data", "numGroups", "10"},
                  {"qualifying", "get_knockout_data?mode=0", "NumGames0", "5"},
                  {"qualifying", "get_knockout_data?mode=0", "NumGames1", "5"},
                  {"qualifying", "get_knockout_data?mode=1", "page2homeTeam0", "TBD"},
                  {"qualifying", "quor_get_quor_mode_winner", "teamId", "691"},
                  {"qualifying", "quor_mode_return_from_be", "tournamentState", "0"},
                  {"qualifying", "make_date?dateId=72576", "date", "15/4/2004"},
                  {"finals", "quor_get_round", "roundType", "$10279"},
                  {"finals", "get_league_data", "numGroups", "4"},
                  {"finals", "get_knockout_data?mode=1", "NumGames0", "4"},
                  {"finals", "inQuorFinal", "inQuorFinal", "1"},
                  {"finals", "tourny_get_round", "roundType", "$2020"},
                  {"final", "quor_336_is_knockout", "knockout", "1"},
                  {"final", "quor_336_info", "userIndex", "0"},
                  {"out", "quor_mode_return_from_be", "tournamentState", "3"},
                  {"out", "quor_get_quor_mode_winner", "teamId", "691"},
                  {"out", "quor_is_quor_mode_complete", "tournComplete", "1"},
                  {"lost", "quor_mode_return_from_be", "tournamentState", "3"},
                  {"won", "quor_mode_return_from_be", "tournamentState", "4"},
                  {"won", "quor_get_quor_mode_winner", "teamId", "1335"},
                  {"won", "get_league_data", "numGroups", "14"}};
    std::string moment;
    for (const auto& expected : kCases)
    {
        if (std::exchange(moment, expected.moment) != expected.moment)
        {
            ASSERT_TRUE(Lab::enterSeason(moment)) << moment;
        }
        EXPECT_EQ(FEARGS_getText(ask(expected.request), expected.name), expected.value)
            << moment << " " << expected.request;
    }
}

// A friendly waits for an opponent from another group who is free that day.
TEST_F(Championship, takesAnOpponentForTheFriendly)
{
    ASSERT_TRUE(Lab::enterSeason("new"));
    const FeArgs matches = ask("get_match_list?teamId=" + std::to_string(kTeam));
    int friendly = 0;
    while (FEARGS_getInt(matches, "matchType" + std::to_string(friendly)) != int(MatchType::openFriendly))
        ASSERT_LT(++friendly, FEARGS_getInt(matches, "numFixtures"));
    const int position = FEARGS_getInt(matches, "matchNumber" + std::to_string(friendly));
    const FeArgs offered =
        ask("get_country_list?teamId=" + std::to_string(kTeam) + "&gameDateCode=" +
            std::to_string(FEARGS_getInt(matches, "matchDateId" + std::to_string(friendly))));
    EXPECT_EQ(FEARGS_getInt(offered, "numTeams"), 46); // all but the group; the host has no match
    const auto choose = [&](int team)
    {
        send("set_fixture_opponent",
             "gameNumber=" + std::to_string(position) + "&teamId=" + std::to_string(team));
        return TM::CompetitionControl::get().season()->at(position).awayTeamId;
    };
    EXPECT_EQ(choose(1361), 0); // of the same group
    EXPECT_EQ(choose(1354), 1354);
    EXPECT_EQ(choose(1356), 1354); // once
}

// Two people's sides can meet in the friendly. Then both of them have their match that day, and nobody else
// can choose them or is offered to them.
TEST_F(Championship, letsPeopleChooseEachOtherForTheFriendly)
{
    constexpr int kFriend = 1318, kThird = 1356; // of three groups
    send("load_new_quor_tournament");
    send("start_quor_mode", "numUserTeams=3&teamId0=" + std::to_string(kTeam) +
                                "&teamId1=" + std::to_string(kFriend) + "&teamId2=" + std::to_string(kThird));
    const TM::Season& season = *TM::CompetitionControl::get().season();
    const auto openFriendlyOf = [](int team)
    {
        const FeArgs matches = ask("get_match_list?teamId=" + std::to_string(team));
        for (int i = 0; i < FEARGS_getInt(matches, "numFixtures"); ++i)
            if (FEARGS_getInt(matches, "matchType" + std::to_string(i)) == int(MatchType::openFriendly))
                return FEARGS_getInt(matches, "matchNumber" + std::to_string(i));
        return -1;
    };
    const auto choose = [&](int position, int team)
    {
        send("set_fixture_opponent",
             "gameNumber=" + std::to_string(position) + "&teamId=" + std::to_string(team));
        return season.at(position).awayTeamId == team;
    };
    const int own = openFriendlyOf(kTeam), friends = openFriendlyOf(kFriend), third = openFriendlyOf(kThird);
    EXPECT_TRUE(choose(own, kFriend));
    EXPECT_EQ(openFriendlyOf(kFriend), -1);
    EXPECT_FALSE(choose(friends, kThird));
    EXPECT_FALSE(choose(third, kFriend));
    EXPECT_EQ(openFriendlyOf(kThird), third);
    EXPECT_TRUE(choose(third, 1354));
}

TEST_F(Championship, replacesWhoMayNotPlayFromOutsideTheEleven)
{
    ASSERT_TRUE(Lab::enterSeason("qualifying"));
    const auto openSquad = []
    {
        send("quor_squad_init", "teamId=" + std::to_string(kTeam));
        return ask("quor_squad_select");
    };
    const FeArgs before = openSquad();
    const std::set<int> eleven = idsInTable(before, 11);
    const int starter = FEARGS_getInt(before, "playerId3"), substitute = FEARGS_getInt(before, "playerId13");

    setDaysOut(substitute, 3);
    EXPECT_EQ(idsInTable(openSquad(), 11), eleven);
    EXPECT_GE(positionOf(substitute), kReservePosition);
    setDaysOut(substitute, 0);

    setDaysOut(starter, 3);
    std::vector<int> newcomers;
    std::ranges::set_difference(idsInTable(openSquad(), 11), eleven, std::back_inserter(newcomers));
    EXPECT_EQ(newcomers.size(), 1u);
    EXPECT_GE(positionOf(starter), kReservePosition);

    // Once he is well, he is on the bench or a reserve who is marked.
    setDaysOut(starter, 0);
    const FeArgs after = openSquad();
    int row = 0;
    while (FEARGS_getInt(after, "playerId" + std::to_string(row)) != starter)
        ASSERT_LT(++row, FEARGS_getInt(after, "ITEMS"));
    EXPECT_EQ(FEARGS_getText(after, "r" + std::to_string(row) + "c0"),
              FEARGS_getInt(after, "fitAgain" + std::to_string(row)) ? "$633" : "$632");
}

// Nobody who is much better in a place stays outside while somebody else comes in for it.
TEST_F(Championship, findsTheRightMenForEveryPlace)
{
    constexpr int kSides[] = {1318, 1325, 1328, 1330, 1335, 1337, 1343, 1354, 1362};
    constexpr int kMostWorse = 8; // points of the rating
    ASSERT_TRUE(Lab::enterSeason("qualifying"));
    for (const int team : kSides)
        for (int place = 1; place < kPositionsOnPitch; ++place)
        {
            const DB::Condition there = DB::Condition("teamid", team).And("position", place);
            const int leaving = DB::Select("teamplayerlinks", there).GetFirstIntByName("playerid");
            const DB::FieldRef state = DB::FieldRef::FromKeyedTable("playerstasis", {"playerid", leaving});
            if (!leaving)
                continue;
            state.Apply({DB::ColumnSet("injurydaysout", 30), DB::ColumnSet("injurytype", 1)});
            GUI::TMFE_autoSelectSquad(team);
            const int coming = DB::Select("teamplayerlinks", there).GetFirstIntByName("playerid");
            const DB::RowSet2 squad =
                DB::Query2::Run({DB::Join::inner, {"teamplayerlinks", {"teamid", team}}, {"players"}});
            for (std::size_t row = 0; row < squad.Count(); ++row)
            {
                const int other = squad.GetIntByName(row, "playerid");
                if (squad.GetIntByName(row, "position") < kPositionsOnPitch ||
                    !LINEUP_isPlayerAvailable(other) ||
                    squad.GetIntByName(row, "preferredposition1") == kKeeperPosition)
                    continue;
                EXPECT_LE(TM::TMFE_playerRatingAtPosition(place, other),
                          TM::TMFE_playerRatingAtPosition(place, coming) + kMostWorse)
                    << "team " << team << ", place " << place;
            }
            state.Apply({DB::ColumnSet("injurydaysout", 0), DB::ColumnSet("injurytype", 0)});
        }
}

// During the qualification, the side's leader decides when a recovered player takes his place again. For the
// finals it happens when a squad is opened for the first match, or for the others when they begin to be
// named.
TEST_F(Championship, bringsRecoveredPlayersBackForTheFinals)
{
    ASSERT_TRUE(Lab::enterSeason("finals"));
    const auto openSquad = [] { send("quor_squad_init", "teamId=" + std::to_string(kTeam)); };
    openSquad();
    const FeArgs squad = ask("quor_squad_select");
    const auto ratingIn = [&](int row) { return FEARGS_getInt(squad, "r" + std::to_string(row) + "c4"); };
    const int best = *std::ranges::max_element(std::views::iota(1, 11), {}, ratingIn);
    const int starter = FEARGS_getInt(squad, "playerId" + std::to_string(best));
    for (const bool isNaming : {false, true})
    {
        setDaysOut(starter, 3);
        openSquad();
        ASSERT_GE(positionOf(starter), kReservePosition);
        setDaysOut(starter, 0);
        isNaming ? void(ask("quor_seen_final_squad")) : openSquad();
        EXPECT_LT(positionOf(starter), kPositionsOnPitch) << isNaming;
    }

    // A tournament that follows finds the championship's finalists still listed.
    const std::vector<int> finalists = TM::Quor::get().finalsTeams;
    ASSERT_TRUE(Lab::enterSeason("cup"));
    TM::Quor::get().finalsTeams = finalists;
    ASSERT_LT(positionOf(starter), kPositionsOnPitch);
    setDaysOut(starter, 3);
    openSquad();
    setDaysOut(starter, 0);
    openSquad();
    EXPECT_GE(positionOf(starter), kReservePosition);
}

// Each side names 22 for the finals, once; asking who is in them changes nothing.
TEST_F(Championship, sendsReservesHomeBeforeTheFinals)
{
    ASSERT_TRUE(Lab::enterSeason("finals"));
    const auto countPlayers = [] { return DB::Select("teamplayerlinks", {"teamid", kTeam}).Count(); };
    const auto countStatistics = []
    { return DB::OpenTable("playerstats").Count() + DB::OpenTable("playerstasis").Count(); };
    const auto statistics = countStatistics();
    EXPECT_EQ(FEARGS_getInt(ask("quor_get_user_teams_finals"), "userTeam0"), kTeam);
    EXPECT_EQ(countStatistics(), statistics);
    const auto restart = []
    {
        const auto image = TM::saveSeason();
        ASSERT_TRUE(image);
        TM::CompetitionControl::get().end();
        ASSERT_TRUE(TM::loadSeason(*image, "the finals"));
    };
    EXPECT_EQ(FEARGS_getInt(ask("quor_seen_final_squad"), "hasSeen"), 0);
    restart(); // before any squad is named: they are still asked for
    const FeArgs seen = ask("quor_seen_final_squad");
    EXPECT_EQ(FEARGS_getInt(seen, "hasSeen"), 1);
    EXPECT_EQ(FEARGS_getInt(seen, "areNamed"), 0);
    for (int i = 0; i < 2; ++i)
    {
        send("quor_finals_squad_commit");
        EXPECT_EQ(countPlayers(), 22u);
    }
    restart();
    EXPECT_EQ(countPlayers(), 22u);
    EXPECT_EQ(FEARGS_getInt(ask("quor_seen_final_squad"), "areNamed"), 1);
}

// Whoever misses only the first match of the finals can travel, if his side wants him. 22 travel in any case.
TEST_F(Championship, takesSuspendedPlayersToTheFinals)
{
    VAR_setint("OPTIONS/SUSPENSIONS", 1);
    ASSERT_TRUE(Lab::enterSeason("finals"));
    nextMatch(); // the bench depends on it
    const auto openSquad = []
    {
        send("quor_squad_init", "teamId=" + std::to_string(kTeam));
        return ask("quor_squad_select");
    };
    const std::set<int> suspended = idsInTable(openSquad(), 5);
    for (const int player : suspended)
        DB::FieldRef::FromKeyedTable("playerstasis", {"playerid", player})
            .Apply({DB::ColumnSet("currentredcardcount", 1)});
    openSquad();
    ask("quor_seen_final_squad");
    const FeArgs squad = openSquad();
    const int last = FEARGS_getInt(squad, "playerId" + std::to_string(FEARGS_getInt(squad, "ITEMS") - 1));
    send("quor_squad_sub", "player1=" + std::to_string(last) +
                               "&player2=" + std::to_string(FEARGS_getInt(squad, "playerId13")));
    openSquad(); // as after a look at the tactics
    send("quor_squad_commit");
    send("quor_finals_squad_commit");
    const DB::RowSet1 travelling = DB::Select("teamplayerlinks", {"teamid", kTeam});
    EXPECT_EQ(travelling.Count(), 22u);
    EXPECT_EQ(DB::Select("teamplayerlinks", DB::Condition("teamid", kTeam).And("playerid", last)).Count(),
              1u);
}

TEST_F(Championship, translatesTheNamesOfARunningMatch)
{
    ASSERT_TRUE(Lab::enterSeason("new"));
    ASSERT_TRUE(TM::startCompetitionFromFrontEnd());
    const auto names = [] { return std::array{TEAMSHEET_get(0).name15, TEAMSHEET_store().competitionName}; };
    GUI::Language::get().reset();
    send("game_set_language", "lang=eng");
    const auto english = names();
    send("game_set_language", "lang=ger");
    const auto german = names();
    send("game_set_language", "lang=eng");
    for (std::size_t i = 0; i < english.size(); ++i)
        EXPECT_TRUE(!german[i].empty() && german[i] != english[i]) << english[i];
    EXPECT_EQ(names(), english);
}

TEST_F(Championship, goesOnInAnotherLanguage)
{
    DB::SetLanguageDatabase("data/cmn/fe/ger.db");
    ASSERT_TRUE(Lab::enterSeason("new"));
    const auto image = TM::saveSeason();
    DB::SetLanguageDatabase("data/cmn/fe/eng.db");
    ASSERT_TRUE(image);
    EXPECT_TRUE(TM::loadSeason(*image, "a German season"));
}

// A season is played by its own options, and the player's profile keeps his.
TEST_F(Championship, givesThePlayersOptionsBack)
{
    VAR_setint("OPTIONS/HALF_LENGTH", 4);
    ASSERT_TRUE(Lab::enterSeason("new"));
    VAR_setint("OPTIONS/HALF_LENGTH", 10);
    const auto image = TM::saveSeason();
    EXPECT_EQ(Options::Get().BuildProfileString("HALF_LENGTH=4").find("HALF_LENGTH=10"), std::string::npos);
    send("game_mode_reset");
    EXPECT_EQ(VAR_getint("OPTIONS/HALF_LENGTH"), 4);
    ASSERT_TRUE(TM::loadSeason(*image, "test"));
    EXPECT_EQ(VAR_getint("OPTIONS/HALF_LENGTH"), 10);
    send("game_mode_reset");
    EXPECT_EQ(VAR_getint("OPTIONS/HALF_LENGTH"), 4);
}
