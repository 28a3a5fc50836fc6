// The handlers behind the team's screens: what they change for one match, for good, and while a match runs.

#include "ai/team/formation/formation_names.h"
#include "ai/team/formation/formation_pool.h"
#include "db/select.h"
#include "gui/front_end.h"
#include "gui/screens/network/session.h"
#include "gui/team_sheet/team_info.h"
#include "lab/match/headless_match.h"
#include "match/control/handover.h"
#include "match/core/match.h"
#include "match/line_up/line_up.h"
#include "match/line_up/sheet.h"
#include "match/line_up/substitutions.h"
#include "save/saved_files.h"
#include "system/settings.h"
#include "tm/modes/home_and_away.h"

namespace
{

constexpr int kHome = 1354, kAway = 1335;

std::string textIn(const FeArgs& reply, const std::string& name)
{
    const char* const text = FEARGS_getString(reply, name);
    return text ? text : "none";
}

class Teams : public FrontEndTest
{
protected:
    void SetUp() override
    {
        FrontEndTest::SetUp();
        KIVINTEGRATION_doCommand("quor_clear_subs", "");
    }
    void TearDown() override
    {
        KIVINTEGRATION_doCommand("quor_commit_changes", "");
        GUI::GuioStatus::Get().RemoveType(SaveType::rosters);
        FrontEndTest::TearDown();
    }

    // The players by position, as the database holds them.
    static std::map<int, int> starters(int team)
    {
        const DB::RowSet1 links = DB::Select("teamplayerlinks", {"teamid", team});
        std::map<int, int> players;
        for (std::size_t row = 0; row < links.Count(); ++row)
            if (const int position = links.GetIntByName(row, "position"); position < kPositionsOnPitch)
                players[position] = links.GetIntByName(row, "playerid");
        return players;
    }
    static int playerAt(int team, int position)
    {
        const DB::Condition place = DB::Condition("teamid", team).And("position", position);
        return DB::Select("teamplayerlinks", place).GetFirstIntByName("playerid");
    }
    static int teamOf(int player)
    {
        const DB::RowSet1 links = DB::Select("teamplayerlinks", {"playerid", player});
        EXPECT_EQ(links.Count(), 1u) << player;
        return links.GetFirstIntByName("teamid");
    }
};

std::string arguments(const std::vector<std::pair<std::string, int>>& values)
{
    std::string text;
    for (const auto& [name, value] : values)
        text += (text.empty() ? "" : "&") + name + "=" + std::to_string(value);
    return text;
}

} // namespace

TEST_F(Teams, aPlayerIsOnlyTradedForOneOfHisKind)
{
    const int keeper = playerAt(kHome, 0), back = playerAt(kHome, 4), otherKeeper = playerAt(kAway, 0),
              otherBack = playerAt(kAway, 4), reserve = playerAt(kHome, kBenchPosition);
    const struct
    {
        int team, player, otherTeam, otherPlayer;
        const char* answer;
        bool trades;
    } kCases[] = {{kHome, keeper, kAway, otherBack, "$9925", false},
                  // An id without a player; it doesn't count as a goalkeeper.
                  {kHome, keeper, kAway, 1, "$9925", false},
                  {kHome, otherBack, kAway, back, "$9925", false},
                  {kHome, back, kHome, reserve, "0", false},
                  {kHome, back, kAway, otherBack, "0", true},
                  {kHome, keeper, kAway, otherKeeper, "0", true}};
    for (const auto& [team, player, otherTeam, otherPlayer, answer, trades] : kCases)
    {
        const std::string request =
            arguments({{"team0", team}, {"player0", player}, {"team1", otherTeam}, {"player1", otherPlayer}});
        const int before = teamOf(player);
        EXPECT_EQ(KIVINTEGRATION_getData("data_tm_fe_swap?" + request), "badTrade=" + std::string(answer));
        EXPECT_EQ(teamOf(player) != before, trades) << request;
    }
    EXPECT_EQ(starters(kHome).size(), 11u);
    EXPECT_EQ(starters(kHome)[0], otherKeeper);
    const GUI::SaveFileEntry* const file = GUI::GuioStatus::Get().FindFirst(SaveType::rosters);
    ASSERT_TRUE(file);
    EXPECT_FALSE(file->current);
}

TEST_F(Teams, changesForGoodKeepTheFormationsPlaces)
{
    const auto setTactics = [](int formation, int attack)
    {
        KIVINTEGRATION_doCommand(
            "game_tm_fe_tactics",
            arguments({{"teamId", kHome}, {"formation", formation}, {"mentality", 1}, {"attack", attack}}));
    };
    const FormationData& formation = *FORMATION_findByName("3_4_3A");
    const int base = FORMATION_baseIndex(FORMATION_nameIndexOfData(formation));
    setTactics(base, 0);
    for (const int position : formation.positionCodes)
        EXPECT_EQ(starters(kHome).count(position), 1u) << position;

    // Two players change places, and stay there when only the attack changes.
    const int right = playerAt(kHome, 26), left = playerAt(kHome, 28);
    KIVINTEGRATION_doCommand("game_fe_sub",
                             arguments({{"team", kHome}, {"player1", right}, {"player2", left}}));
    KIVINTEGRATION_doCommand("game_fe_sub", arguments({{"team", kHome}, {"player1", right}, {"player2", 1}}));
    setTactics(base, 2);
    EXPECT_EQ(playerAt(kHome, 28), right);
    EXPECT_EQ(playerAt(kHome, 26), left);
    const auto ratingOf = [](int player)
    {
        const FeArgs ratings = ask("data_squad_ratings?team=" + std::to_string(kHome));
        return FEARGS_getInt(ratings, "rating" + std::to_string(player));
    };
    const int keeper = playerAt(kHome, 0), inHisPlace = ratingOf(left);
    const std::string exchange = arguments({{"team", kHome}, {"player1", left}, {"player2", keeper}});
    KIVINTEGRATION_doCommand("game_fe_sub", exchange);
    EXPECT_LT(ratingOf(left), inHisPlace * 2 / 3); // a forward in goal
    KIVINTEGRATION_doCommand("game_fe_sub", exchange);
    const FeArgs tactics = ask("data_tm_fe_tactics?team=" + std::to_string(kHome));
    EXPECT_EQ(textIn(tactics, "formation"), std::to_string(base));
    EXPECT_EQ(textIn(tactics, "mentality"), "1");
    EXPECT_EQ(textIn(tactics, "attack"), "2");
    EXPECT_EQ(textIn(tactics, "formationNum"), "8");

    const int substitute = playerAt(kHome, 32);
    KIVINTEGRATION_doCommand("game_tm_fe_kick", arguments({{"team", kHome},
                                                           {"kicker1", left},
                                                           {"kicker2", right},
                                                           {"kicker3", left},
                                                           {"kicker4", substitute}}));
    const FeArgs takers = ask("data_tm_fe_kick?team=" + std::to_string(kHome));
    EXPECT_EQ(textIn(takers, "kicker_dbid2"), std::to_string(right));
    EXPECT_EQ(textIn(takers, "kicker_name4"), "$10933"); // this player doesn't play
    EXPECT_EQ(textIn(takers, "num_players"), "9");
}

TEST_F(Teams, changesForOneMatchAreForgotten)
{
    const std::string side = "side=0&";
    const std::map<int, int> before = starters(kHome);
    const int back = playerAt(kHome, 4), forward = playerAt(kHome, 30), substitute = playerAt(kHome, 32);
    const std::string sheets = arguments({{"home", kHome}, {"away", kAway}});
    KIVINTEGRATION_doCommand("quor_init_team_mgmt", sheets);
    KIVINTEGRATION_doCommand("quor_fe_sub", side + arguments({{"player1", back}, {"player2", substitute}}));
    KIVINTEGRATION_doCommand("quor_set_formations",
                             side + "formation0=1&formation2=2&formation3=3&formation4=1");
    KIVINTEGRATION_doCommand("quor_set_kick_takers", side + arguments({{"kicker0", forward},
                                                                       {"kicker1", substitute},
                                                                       {"kicker2", forward},
                                                                       {"kicker3", substitute}}));
    const FeArgs tactics = ask("quor_get_formations?side=0"), takers = ask("quor_get_kick_takers?side=0");
    for (const auto& [name, value] : {std::pair{"formation", "1"}, {"defend", "2"}, {"attack", "3"}})
        EXPECT_EQ(textIn(tactics, name), value);
    EXPECT_EQ(textIn(takers, "kicker_id0"), std::to_string(forward));
    EXPECT_EQ(textIn(takers, "kicker_id1"), std::to_string(substitute));
    const auto listed = TEAMSHEET_get(0).listed();
    const auto starter = std::ranges::find(listed, substitute, &TeamSheetPlayer::playerId);
    ASSERT_NE(starter, listed.end());
    EXPECT_LT(starter->position, kPositionsOnPitch);

    KIVINTEGRATION_doCommand("quor_clear_subs", "");
    EXPECT_EQ(KIVINTEGRATION_getData("quor_player_list?side=0"), "");
    EXPECT_EQ(starters(kHome), before);
    KIVINTEGRATION_doCommand("quor_init_team_mgmt", sheets);
    EXPECT_NE(textIn(ask("quor_get_formations?side=0"), "attack"), "3");

    // Linked machines play with the game's own squads. No change for one match goes from these to the
    // player's squads, or back.
    const int formation = FORMATION_baseIndex(FORMATION_nameIndexOfData(*FORMATION_findByName("5_3_2N")));
    KIVINTEGRATION_doCommand(
        "game_tm_fe_tactics",
        arguments({{"teamId", kHome}, {"formation", formation}, {"mentality", 1}, {"attack", 0}}));
    const std::map<int, int> own = starters(kHome);
    ASSERT_NE(own, before);
    const auto changeForOneMatch = [&]
    {
        KIVINTEGRATION_doCommand("quor_init_team_mgmt", sheets);
        KIVINTEGRATION_doCommand("quor_set_formations",
                                 side + "formation0=1&formation2=2&formation3=3&formation4=1");
    };
    changeForOneMatch();
    GUI::NETWORK_keepOwnData();
    KIVINTEGRATION_doCommand("quor_clear_subs", "");
    EXPECT_EQ(starters(kHome), before);
    changeForOneMatch();
    GUI::NETWORK_bringBackOwnData();
    KIVINTEGRATION_doCommand("quor_clear_subs", "");
    EXPECT_EQ(starters(kHome), own);
}

TEST_F(Teams, changesForATieCountInBothLegsAndDoNotLast)
{
    const std::map<int, int> before = starters(kHome);
    const int back = playerAt(kHome, 4), substitute = playerAt(kHome, 36);
    KIVINTEGRATION_doCommand("quor_init_team_mgmt", arguments({{"home", kHome}, {"away", kAway}}));
    KIVINTEGRATION_doCommand("quor_fe_sub",
                             "side=0&" + arguments({{"player1", back}, {"player2", substitute}}));
    KIVINTEGRATION_doCommand("quor_set_formations",
                             "side=0&formation0=1&formation1=1&formation2=2&formation3=1");
    KIVINTEGRATION_doCommand("quor_set_kick_takers", "side=0&" + arguments({{"kicker0", substitute},
                                                                            {"kicker1", substitute},
                                                                            {"kicker2", substitute},
                                                                            {"kicker3", substitute}}));
    const TeamSheet first = TEAMSHEET_get(0);
    TEAMSHEET_get(0).settings.mentality = SheetMentality::defensive; // during the first leg

    VAR_setint("HOME_TEAM", kHome);
    VAR_setint("AWAY_TEAM", kAway);
    TM::HomeAndAway::prepareSecondLeg();
    TeamSheet& second = TEAMSHEET_get(1);
    EXPECT_EQ(second.teamId, kHome);
    EXPECT_EQ(second.settings.formationId, first.settings.formationId);
    EXPECT_EQ(second.settings.mentality, first.settings.mentality);
    EXPECT_EQ(second.settings.withoutBall, 2);
    EXPECT_EQ(second.settings.takers[GUI::FE_KickTakers::penalty], substitute);
    for (const TeamSheetPlayer& player : second.listed())
        EXPECT_EQ(player.position,
                  std::ranges::find(first.players, player.playerId, &TeamSheetPlayer::playerId)->position);
    EXPECT_EQ(starters(kHome), before);
}

TEST_F(Teams, aRunningMatchIsChangedAtOnce)
{
    const auto game = Lab::HeadlessMatch::enter({});
    ASSERT_TRUE(game);
    FE_inFrontEnd = false;
    game->start(1);
    MatchTeam& team = match().teams[0];
    const int keeper = team.players[0]->id, back = team.players[2]->id, forward = team.players[10]->id,
              substitute = TEAMSHEET_get(0).players[12].playerId;
    const auto lineUp = [] { return ask("data_tm_sub?team=0"); };
    EXPECT_EQ(textIn(lineUp(), "player_id0"), std::to_string(keeper));
    EXPECT_EQ(textIn(lineUp(), "player_num"), "18");

    for (const auto& [from, to, left] :
         {std::tuple{back, back, "3"}, {back, 1, "3"}, {back, substitute, "2"}, {forward, substitute, "2"}})
    {
        KIVINTEGRATION_doCommand("game_sub", arguments({{"team", 0}, {"from", from}, {"to", to}}));
        EXPECT_EQ(textIn(lineUp(), "subsleft"), left) << from << " " << to;
    }

    KIVINTEGRATION_doCommand(
        "game_tactics",
        "team=0&formation=" +
            std::to_string(FORMATION_baseIndex(FORMATION_nameIndexOfData(*FORMATION_findByName("5_3_2N")))));
    const FormationData& formation = *FORMATION_findByName("5_3_2N");
    for (const PlayerRef player : team.onPitch().subspan(1))
        EXPECT_EQ(std::ranges::count(formation.positionCodes, player->positionCode), 1);

    // A player who is sent off is listed behind the others, and the drawing has one fewer; also if he changed
    // places before.
    KIVINTEGRATION_doCommand("game_sub",
                             arguments({{"team", 0}, {"from", forward}, {"to", team.players[9]->id}}));
    match().statistics.teams[0].players[TEAMSHEET_findIndexById(0, forward)].cards = kCardSentOff;
    LINEUP_removePlayer(team, *LINEUP_findOnPitch(0, forward));
    const FeArgs reduced = lineUp();
    int index = 0;
    while (textIn(reduced, "player_id" + std::to_string(index)) != std::to_string(forward))
        ASSERT_LT(++index, 18);
    EXPECT_GE(index, 10);
    EXPECT_EQ(textIn(reduced, "player_pos" + std::to_string(index)), "-");
    EXPECT_EQ(textIn(reduced, "card" + std::to_string(index)), "red");
    // The screens list ten, then him, then the bench; whoever waits to come on stands among the ten.
    KIVINTEGRATION_doCommand("quor_init_team_mgmt_pause", arguments({{"home", TEAMSHEET_get(0).teamId},
                                                                     {"away", TEAMSHEET_get(1).teamId}}));
    const FeArgs squad = ask("quor_player_list?side=0");
    std::set<std::string> listed;
    for (int row = 0; row < 18; ++row)
    {
        EXPECT_EQ(textIn(squad, "redCard" + std::to_string(row)), row == 10 ? "1" : "0") << row;
        listed.insert(textIn(squad, "playerId" + std::to_string(row)));
        EXPECT_TRUE(row < 10 ||
                    textIn(squad, "playerId" + std::to_string(row)) != std::to_string(substitute));
    }
    EXPECT_EQ(listed.size(), 18u);
    const FeArgs drawing = ask("data_tm_formation?team=0&ingame=1");
    EXPECT_EQ(textIn(drawing, "playerNum"), "9");
    EXPECT_EQ(textIn(drawing, "playerx1"), "none");
    EXPECT_NE(textIn(drawing, "playerx2"), "none");
}

// Somebody changes anything in the pause, time and again. What he then sees is what the match has: who plays
// where, in the list and in the drawing.
TEST_F(Teams, theLineUpOfThePauseIsThatOfTheMatch)
{
    constexpr int kPauses = 60, kChanges = 8;
    const auto game = Lab::HeadlessMatch::enter({});
    ASSERT_TRUE(game);
    FE_inFrontEnd = false;
    game->start(1);
    CONTROL_assignController(0, 0);
    Random32 random;
    const auto draw = [&](std::size_t count) { return int(random.next() % count); };
    const std::string sheets =
        arguments({{"home", TEAMSHEET_get(0).teamId}, {"away", TEAMSHEET_get(1).teamId}});
    const std::size_t formations = FORMATION_nameLists().base.size();
    std::array<int, 5> tactics{};
    for (int pause = 0; pause < kPauses; ++pause)
    {
        for (int steps = 50 * draw(20); steps > 0; --steps)
            game->step();
        KIVINTEGRATION_doCommand("quor_init_team_mgmt_pause", sheets);
        for (int change = 0; change < kChanges; ++change)
        {
            const GUI::FE_TeamInfo& team = *GUI::FE_findTeam(0);
            if (draw(3) == 0)
            {
                const auto anybody = [&] { return team.players()[std::size_t(draw(18))].playerId; };
                KIVINTEGRATION_doCommand(
                    "quor_fe_sub_pause",
                    arguments({{"side", 0}, {"player1", anybody()}, {"player2", anybody()}}));
            }
            else
            {
                const std::size_t row = std::size_t(draw(4));
                tactics[row] = draw(row == 0 ? formations : 3);
                std::string command = "side=0";
                for (std::size_t i = 0; i < tactics.size(); ++i)
                    command += "&formation" + std::to_string(i) + "=" + std::to_string(tactics[i]);
                KIVINTEGRATION_doCommand("quor_set_formations_pause", command);
            }
            const auto icons = team.getFormationMatrix(tactics[0], SheetMentality(tactics[1]), {100, 100});
            ASSERT_EQ(int(icons.size()), match().teams[0].playerCount);
            for (const PlayerRef player : match().teams[0].onPitch())
            {
                const int shown = SUBST_getSwapPartner(0, player->id).value_or(player->id);
                const auto listed = std::ranges::find(team.players(), shown, &GUI::FE_PlayerInfo::playerId);
                ASSERT_NE(listed, team.players().end());
                EXPECT_EQ(listed->position, player->positionCode) << pause << " " << change;
                EXPECT_EQ(icons[std::size_t(player->formationSlot)].playerId, shown)
                    << pause << " " << change;
            }
        }
        KIVINTEGRATION_doCommand("quor_commit_changes_pause", "");
    }
}

// While a substitution is noted, whoever takes part in it may be exchanged with somebody else. What the list
// then shows is what happens at the next stoppage.
TEST_F(Teams, aNotedSubstitutionFollowsTheList)
{
    const auto game = Lab::HeadlessMatch::enter({});
    ASSERT_TRUE(game);
    FE_inFrontEnd = false;
    const std::string sheets =
        arguments({{"home", TEAMSHEET_get(0).teamId}, {"away", TEAMSHEET_get(1).teamId}});
    const auto exchange = [](int first, int second)
    {
        KIVINTEGRATION_doCommand("quor_fe_sub_pause",
                                 arguments({{"side", 0}, {"player1", first}, {"player2", second}}));
    };
    const auto listStarters = []
    {
        const FeArgs squad = ask("quor_player_list?side=0");
        std::vector<int> ids;
        for (int row = 0; row < MatchTeam::kPlayers; ++row)
            ids.push_back(FEARGS_getInt(squad, "playerId" + std::to_string(row)));
        return ids;
    };
    enum Who
    {
        coming,
        leaving,
        otherComing,
        otherLeaving,
        starter,
        substitute,
        takenOff
    };
    constexpr std::pair<Who, Who> kCases[] = {
        {coming, starter},      {leaving, starter},    {coming, substitute}, {coming, otherLeaving},
        {leaving, otherComing}, {coming, otherComing}, {coming, takenOff},   {leaving, takenOff}};
    for (const auto& [first, second] : kCases)
    {
        SCOPED_TRACE("case " + std::to_string(first) + " " + std::to_string(second));
        game->start(1);
        match().teams[0].humanControllers = 1; // the computer would choose the positions anew
        KIVINTEGRATION_doCommand("quor_init_team_mgmt_pause", sheets);
        const auto& players = match().teams[0].players;
        const auto onBench = [](int place) { return TEAMSHEET_get(0).players[std::size_t(place)].playerId; };
        std::map<Who, int> ids = {{coming, onBench(11)},      {leaving, players[2]->id},
                                  {otherComing, onBench(12)}, {otherLeaving, players[5]->id},
                                  {starter, players[7]->id},  {substitute, onBench(13)},
                                  {takenOff, players[9]->id}};
        if (second == takenOff)
        {
            exchange(ids[takenOff], ids[substitute]);
            SUBST_performPending();
        }
        exchange(ids[coming], ids[leaving]);
        if (second == otherComing || second == otherLeaving)
            exchange(ids[otherComing], ids[otherLeaving]);
        std::vector<int> expected = listStarters();
        for (int& id : expected)
            if (second != takenOff)
                id = id == ids[first] ? ids[second] : id == ids[second] ? ids[first] : id;
        exchange(ids[first], ids[second]);
        EXPECT_EQ(listStarters(), expected);
        SUBST_performPending();
        KIVINTEGRATION_doCommand("quor_init_team_mgmt_pause", sheets);
        EXPECT_EQ(listStarters(), expected);
    }
}

TEST_F(Teams, listsAndCardsAnswerAsTheMoviesExpect)
{
    const std::pair<const char*, const char*> kCases[] = {
        {"getTeamName?teamId=1354", "teamName=$30013542"},
        {"get3CharTeamName?teamId=1354", "teamName=$30013541"},
        {"getTeamName", "teamName=$30000002"},
        {"get_be_user_teams", "home=0&away=0"},
        {"data_team_names?team_num=2&team1=1354&team2=1",
         "teamName1=France&Prestige1=9&teamName2=&Prestige2=0"},
        {"data_rival?team=1354", "rival_league=13&rival_team=11"},
        {"get_current_date_formatted", "date=1 January 2002"},
        {"game_ten_game_morale?playerId=20001", ""}};
    for (const auto& [request, reply] : kCases)
        EXPECT_EQ(KIVINTEGRATION_getData(request), reply) << request;

    const int keeper = playerAt(kHome, 0), forward = playerAt(kHome, 30);
    for (const auto& [player, skills] : {std::pair{keeper, "6"}, {forward, "17"}, {1, "6"}})
        EXPECT_EQ(textIn(ask("game_player_bio_info?" + arguments({{"playerId", player}, {"teamId", kHome}})),
                         "numStats"),
                  skills);
    const FeArgs squad =
        ask("data_player_attributes?team=1354&attribute0=surname&attribute2=pace&attriboffset=3");
    EXPECT_NE(textIn(squad, "d3_0"), "none");
    EXPECT_EQ(textIn(squad, "d4_0"), "none");
}
