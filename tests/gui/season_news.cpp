// The news, the report on an opponent and the statistics of a season, through the requests of their screens.

#include "db/select.h"
#include "db/update.h"
#include "gui/front_end.h"
#include "lab/menu/season_state.h"
#include "match/line_up/squad.h"
#include "system/settings.h"
#include "tm/control/control.h"
#include "tm/season/match_type.h"

#include <numeric>
#include <set>

namespace
{

constexpr int kTeam = 1335;

std::string textOf(const FeArgs& reply, const std::string& name)
{
    return std::string(FEARGS_getText(reply, name));
}

class SeasonNews : public FrontEndTest
{
protected:
    void SetUp() override
    {
        FrontEndTest::SetUp();
        ASSERT_TRUE(Lab::enterSeason("qualifying"));
        ask("quor_mode_return_from_be"); // as the hub, which goes on to the day of the next match
    }
    void TearDown() override
    {
        send("clear_stats_cache");
        FrontEndTest::TearDown();
    }
};

int playerOfTeam(std::size_t row)
{
    return DB::Select("teamplayerlinks", {"teamid", kTeam}).GetIntByName(row, "playerid");
}

// The figures of a column, from the first row to the last
std::vector<int> columnOf(const FeArgs& table, int column)
{
    std::vector<int> values;
    for (int row = 0; row < FEARGS_getInt(table, "ITEMS"); ++row)
        values.push_back(FEARGS_getInt(table, "r" + std::to_string(row) + "c" + std::to_string(column)));
    return values;
}

} // namespace

TEST_F(SeasonNews, tellsOfCardsAndInjuries)
{
    const auto setState = [](int yellow, int red, int injury, int days)
    {
        DB::OpenTable("playerstasis").Reset();
        DB::FieldRef::FromKeyedTable("playerstasis", {"playerid", playerOfTeam(4)})
            .Apply({DB::ColumnSet("currentyellowcardcount", yellow),
                    DB::ColumnSet("currentredcardcount", red), DB::ColumnSet("injurytype", injury),
                    DB::ColumnSet("injurydaysout", days)});
    };
    const struct
    {
        int yellow, red, suspensions;
        const char* status;
    } kCards[] = {{1, 0, 1, "Booked"}, {2, 0, 1, "Misses ROU"}, {0, 1, 1, "Misses ROU"}, {0, 1, 0, "Booked"}};
    for (const auto& card : kCards)
    {
        VAR_setint("OPTIONS/SUSPENSIONS", card.suspensions);
        setState(card.yellow, card.red, 0, 0);
        const FeArgs news = ask("data_team_news_suspensions?teamid=" + std::to_string(kTeam));
        EXPECT_EQ(FEARGS_getInt(news, "numSuspensions"), 1);
        EXPECT_EQ(textOf(news, "status0"), card.status) << card.yellow << card.red << card.suspensions;
        const bool misses = std::string_view(card.status) != "Booked";
        EXPECT_EQ(FEARGS_getInt(news, "isSuspended0"), misses);
    }
    // Of more than eight booked men, the one who misses the next match is among those listed.
    VAR_setint("OPTIONS/SUSPENSIONS", 1);
    DB::OpenTable("playerstasis").Reset();
    for (int i = 0; i < 10; ++i)
        DB::FieldRef::FromKeyedTable("playerstasis", {"playerid", playerOfTeam(i)})
            .Apply({DB::ColumnSet("currentyellowcardcount", i == 9 ? 2 : 1)});
    const FeArgs list = ask("data_team_news_suspensions?teamid=" + std::to_string(kTeam));
    EXPECT_EQ(FEARGS_getInt(list, "numSuspensions"), 8);
    EXPECT_EQ(textOf(list, "status0"), "Misses ROU");
    const struct
    {
        int type, days;
        const char *detail, *location, *status, *back;
    } kInjuries[] = {{1, 5, "Bruised knee", "Leg", "Back soon", "7/4/2003"},
                     {10, 6, "Broken toe", "Foot", "Injured", "8/4/2003"},
                     {30, 0, "Stomach bug", "Illness", "Can play", "-"}};
    for (const auto& injury : kInjuries)
    {
        setState(0, 0, injury.type, injury.days);
        const FeArgs news = ask("data_team_news_fitness?teamID=" + std::to_string(kTeam));
        EXPECT_EQ(textOf(news, "injurydetail0"), injury.detail);
        EXPECT_EQ(textOf(news, "location0"), injury.location);
        EXPECT_EQ(textOf(news, "status0"), injury.status);
        EXPECT_EQ(textOf(news, "returndate0"), injury.back);
    }
}

// Those whom the news name miss the next match, and nobody else does.
TEST_F(SeasonNews, namesWhoMissesTheNextMatch)
{
    const std::string team = "?teamid=" + std::to_string(kTeam);
    int missed = 0;
    for (; FEARGS_getInt(ask("quor_mode_return_from_be"), "tournamentState") == 0; send("get_next_user_game"))
    {
        TM::FixtureInfo next;
        ASSERT_TRUE(TM::TMFE_nextUserFixture(next));
        std::set<int> missing;
        const FeArgs cards = ask("data_team_news_suspensions" + team),
                     injuries = ask("data_team_news_fitness" + team);
        // A suspension waits for the next match that counts, which the news name.
        for (int i = 0; i < FEARGS_getInt(cards, "numSuspensions") && !TM::isFriendly(next.stageType); ++i)
            if (FEARGS_getInt(cards, "isSuspended" + std::to_string(i)))
                missing.insert(FEARGS_getInt(cards, "playerid" + std::to_string(i)));
        for (int i = 0; i < FEARGS_getInt(injuries, "numInjuries"); ++i)
            if (textOf(injuries, "status" + std::to_string(i)) != "Can play")
                missing.insert(FEARGS_getInt(injuries, "playerid" + std::to_string(i)));
        constexpr int kListed = 8; // a longer list of cards may leave out a suspended player
        const bool isComplete = FEARGS_getInt(cards, "numSuspensions") < kListed;
        const std::size_t squad = DB::Select("teamplayerlinks", {"teamid", kTeam}).Count();
        for (std::size_t row = 0; row < squad; ++row)
            if (const int player = playerOfTeam(row); isComplete || missing.contains(player))
            {
                EXPECT_EQ(LINEUP_isPlayerAvailable(player), !missing.contains(player))
                    << player << " in match " << next.schedulePosition;
            }
        missed += int(missing.size());
    }
    EXPECT_GT(missed, 0);
}

TEST_F(SeasonNews, reportsOnAnOpponent)
{
    const auto set = [](std::string_view table, int player, std::string_view column, int value) {
        DB::FieldRef::FromKeyedTable(table, {"playerid", player}).Apply({DB::ColumnSet(column, value)});
    };
    const auto nameOf = [](int player) {
        return std::string(DB::Select("players", {"playerid", player}).GetFirstStringByName("_name"));
    };
    const auto report = [](const char* name)
    { return textOf(ask("data_scouting_report?teamid=" + std::to_string(kTeam)), name); };

    EXPECT_EQ(report("formguide"), "WLW"); // as the season was prepared
    DB::OpenTable("playerstats").Reset();
    DB::OpenTable("playerstasis").Reset();
    for (const char* const name : {"topgoalscorers", "injuries", "suspensions"})
        EXPECT_EQ(report(name), "-");

    set("playerstats", playerOfTeam(5), "goals", 2);
    set("playerstats", playerOfTeam(6), "goals", 3);
    EXPECT_EQ(report("topgoalscorers"), nameOf(playerOfTeam(6)) + "(3), " + nameOf(playerOfTeam(5)) + "(2)");

    // The best of the eleven leads the side, unless he is missing.
    const std::string leader = report("keyplayers");
    for (std::size_t row = 0; row < DB::Select("teamplayerlinks", {"teamid", kTeam}).Count(); ++row)
        if (nameOf(playerOfTeam(row)) == leader)
            set("playerstasis", playerOfTeam(row), "currentredcardcount", 1);
    EXPECT_EQ(report("suspensions"), leader);
    EXPECT_NE(report("keyplayers"), leader);
    VAR_setint("OPTIONS/SUSPENSIONS", 0);
    EXPECT_EQ(report("suspensions"), "-");
    EXPECT_EQ(report("keyplayers"), leader);
}

TEST_F(SeasonNews, listsSidesByLettersWithoutAccents)
{
    constexpr int kNorway = 105013, kAustria = 1360, kPoland = 1346; // "Österreich" stands between them
    DB::SetLanguageDatabase("data/cmn/fe/ger.db");
    const FeArgs sides = ask("get_participating_teams");
    std::vector<int> order;
    for (int i = 0; i < FEARGS_getInt(sides, "numTeams"); ++i)
        order.push_back(FEARGS_getInt(sides, "teamId" + std::to_string(i)));
    const auto austria = std::ranges::find(order, kAustria);
    ASSERT_TRUE(austria != order.end() && austria != order.begin() && austria + 1 != order.end());
    EXPECT_EQ(std::pair(*(austria - 1), *(austria + 1)), std::pair(kNorway, kPoland));
}

TEST_F(SeasonNews, sortsTheFiguresOfPlayersAndSides)
{
    const std::string players = "quor_stats_player?teamId=" + std::to_string(kTeam);
    KIVINTEGRATION_doCommand("clear_stats_cache", "");                   // another test may have read them
    EXPECT_EQ(FEARGS_getInt(ask(players + "&sortColumn=3"), "done"), 0); // the data hasn't been read yet
    KIVINTEGRATION_doCommand("begin_loading_player_stats", "");
    KIVINTEGRATION_doCommand("begin_loading_player_stats", "");
    FEJOBS_runAll();
    for (const auto& [request, columns] : {std::pair{players, 13}, {std::string("quor_stats_team?"), 15}})
    {
        for (int column = 0; column < columns; ++column)
        {
            const std::string order = request + "&sortColumn=" + std::to_string(column) + "&sortDir=";
            const FeArgs highest = ask(order + "0"), lowest = ask(order + "1");
            EXPECT_EQ(FEARGS_getInt(highest, "COLUMNS"), columns);
            EXPECT_GT(FEARGS_getInt(highest, "ITEMS"), 20);
            if (column < 2)
                continue; // texts
            EXPECT_TRUE(std::ranges::is_sorted(columnOf(highest, column), std::greater()))
                << request << column;
            EXPECT_TRUE(std::ranges::is_sorted(columnOf(lowest, column))) << request << column;
        }
        EXPECT_EQ(KIVINTEGRATION_getData(request + "&sortColumn=" + std::to_string(columns)), "");
    }

    // What the side's players have scored is what the side has scored.
    const std::vector<int> goals = columnOf(ask(players + "&sortColumn=3"), 3);
    const FeArgs sides = ask("quor_stats_team?sortColumn=2");
    int row = 0;
    while (FEARGS_getInt(sides, "teamId" + std::to_string(row)) != kTeam)
        ASSERT_LT(++row, FEARGS_getInt(sides, "ITEMS"));
    EXPECT_EQ(std::accumulate(goals.begin(), goals.end(), 0), columnOf(sides, 2)[row]);
    EXPECT_EQ(columnOf(sides, 1)[row], 3);

    // The leaders are the first of all players, and only those who have scored at all.
    const FeArgs leaders = ask("data_leaders_board_info?teamId=" + std::to_string(kTeam) + "&option=0");
    std::vector<int> scored = goals;
    std::erase(scored, 0);
    scored.resize(std::min<std::size_t>(scored.size(), 10));
    EXPECT_EQ(columnOf(leaders, 3), scored);
    EXPECT_EQ(FEARGS_getInt(ask("data_leaders_board_info?option=3"), "ITEMS"), 0);

    send("clear_stats_cache");
    EXPECT_EQ(FEARGS_getInt(ask(players), "done"), 0);
}
