// The dream match through the requests of its screen.

#include "tm/modes/dream_match.h"
#include "db/select.h"
#include "gui/front_end.h"
#include "match/line_up/sheet.h"
#include "system/settings.h"

#include <set>

namespace
{

class DreamSquads : public FrontEndTest
{
protected:
    void SetUp() override
    {
        FrontEndTest::SetUp();
        send("game_delete_dreammatch_teams");
    }
    void TearDown() override
    {
        send("game_delete_dreammatch_teams");
        FrontEndTest::TearDown();
    }

    static std::string pick(int player, int slot, int side)
    {
        return "player_id=" + std::to_string(player) + "&player_index=" + std::to_string(slot) +
               "&side=" + std::to_string(side);
    }
    static std::size_t countTeams()
    {
        return DB::Select("teams", {"teamid", TM::DreamMatch::kFirstTeam}).Count() +
               DB::Select("teams", {"teamid", TM::DreamMatch::kFirstTeam + 1}).Count();
    }
};

} // namespace

// A person takes all the best forwards. The computer's side is complete all the same.
TEST_F(DreamSquads, areCompleteWhenAllStarsOfAPositionAreTaken)
{
    constexpr int kForwards = 30; // their position among the stars
    const DB::RowSet1 stars = DB::Select("dreamteamplayers", {"positionid", kForwards});
    const int count = int(stars.Count());
    ASSERT_LT(count, int(TM::DreamMatch::kPicks));
    for (int slot = 0; slot < int(TM::DreamMatch::kPicks); ++slot)
    {
        const FeArgs left =
            ask("game_player_info?teamid=-1&position=" + std::to_string(slot < count ? 11 : 1));
        const int player =
            slot < count ? stars.GetIntByName(std::size_t(slot), "playerid") : FEARGS_getInt(left, "r0c3");
        send("data_player_selected_by_human", pick(player, slot, 0));
        // A player who was picked isn't available to the other side.
        send("data_player_selected_by_human", pick(player, slot, 1));
    }
    send("data_selection_done"); // too early
    EXPECT_EQ(countTeams(), 0u);

    std::set<int> slots, players;
    for (int number = 0; number < int(TM::DreamMatch::kPicks); ++number)
    {
        const FeArgs picked =
            ask("game_get_cpu_player?side=1&awayteamcontrol=1&playerindex=" + std::to_string(number));
        slots.insert(FEARGS_getInt(picked, "squadindex"));
        players.insert(FEARGS_getInt(picked, "playerid"));
    }
    EXPECT_EQ(slots.size(), TM::DreamMatch::kPicks);
    EXPECT_EQ(players.size(), TM::DreamMatch::kPicks);

    send("data_selection_done");
    EXPECT_EQ(countTeams(), 2u);
    EXPECT_EQ(VAR_getint("FRIENDLY_MODE"), 5);
    for (const int side : {0, 1})
        for (const TeamSheetPlayer& player : TEAMSHEET_get(side).listed())
            EXPECT_EQ(players.contains(player.playerId), side == 1) << player.playerId;
    EXPECT_EQ(FEARGS_getInt(ask("game_team_names_start_one"), "numTeams"), 52);
    send("game_delete_dreammatch_teams");
    EXPECT_EQ(countTeams(), 0u);
    EXPECT_EQ(VAR_getint("FRIENDLY_MODE"), 0);
}

TEST_F(DreamSquads, listTheBestFreePlayersOfAPosition)
{
    const FeArgs keepers = ask("game_player_info?teamid=-1&position=1");
    EXPECT_EQ(FEARGS_getInt(keepers, "ITEMS"), 50);
    EXPECT_GE(FEARGS_getInt(keepers, "r0c2"), FEARGS_getInt(keepers, "r49c2"));
    const int best = FEARGS_getInt(keepers, "r0c3");
    send("data_player_selected_by_human", pick(best, 0, 0));
    EXPECT_NE(FEARGS_getInt(ask("game_player_info?teamid=-1&position=1"), "r0c3"), best);
    for (const char* const request :
         {"game_player_info?teamid=-1&position=99", "game_player_info?teamid=4711"})
        EXPECT_EQ(FEARGS_getInt(ask(request), "ITEMS"), 0) << request;

    const FeArgs everybody = ask("data_cpu_generate_roster");
    std::set<int> players;
    for (int i = 0; i < FEARGS_getInt(everybody, "numplayers"); ++i)
        for (const char* const name : {"homeplayerid", "awayplayerid"})
            players.insert(FEARGS_getInt(everybody, name + std::to_string(i)));
    EXPECT_EQ(players.size(), 2 * TM::DreamMatch::kPicks);
}
