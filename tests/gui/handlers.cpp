// What the menus send is checked: requests with missing, negative or huge arguments, or outside the screen
// that they belong to, must neither end the program nor change anything.

#include "gui/front_end.h"
#include "lab/match/headless_match.h"
#include "lab/menu/facts.h"
#include "lab/menu/season_state.h"
#include "save/profiles.h"
#include "system/settings.h"
#include "tm/control/control.h"
#include "tm/control/season_image.h"
#include "tm/modes/quor.h"

namespace
{

// Names of arguments that the handlers read.
constexpr std::string_view kArguments[] = {
    "side",        "team",         "teamId",       "teamID",          "home",        "away",
    "home_team",   "away_team",    "homeTeam",     "awayTeam",        "player1",     "player2",
    "playerIndex", "playerId",     "half",         "timeLeft",        "tieMode",     "homeScore",
    "awayScore",   "homeRedCards", "awayRedCards", "homeDefAtt",      "homeMid",     "awayDefAtt",
    "awayMid",     "kickers",      "kicker0",      "kicker1",         "formation0",  "formation1",
    "formationId", "mentalityId",  "stadiumID",    "stadium",         "has_changed", "user_count",
    "cpu_count",   "location2",    "game_camera",  "height",          "zoom",        "overtimeformat",
    "profile",     "profileID",    "index",        "controllerIndex", "value",       "type",
    "lang",        "numUserTeams", "teamId0",      "teamId1",         "numTeams",    "team0",
    "userteam0",   "gameNumber",   "gameDateCode", "dateId",          "date",        "mode",
    "totalTeams",  "numRandTeams", "forceLeague",  "tournamentType",  "sortColumn",  "sortDir",
    "option",      "player_id",    "player_index", "playerindex",     "position"};

std::string allArguments(std::string_view value)
{
    std::string text;
    for (const std::string_view name : kArguments)
        text.append(text.empty() ? "" : "&").append(name).append("=").append(value);
    return text;
}

const std::string kBadArguments[] = {"x=", allArguments("-1"), allArguments("2147483647"),
                                     allArguments("99999999999999999999")};

// The commands of matches and their menus. None has anything to do here: no menu is open over the match, no
// line-up is edited, and no sides exist with such numbers.
constexpr std::string_view kCommands[] = {"game_resume",
                                          "game_restart",
                                          "game_quit",
                                          "game_draw",
                                          "game_final",
                                          "quor_game_set_overtime",
                                          "game_forfeit_yes",
                                          "game_forfeit_no",
                                          "game_oos",
                                          "game_disconnect",
                                          "game_other_quit",
                                          "game_camera",
                                          "init_pk_list",
                                          "set_pk_kickers",
                                          "set_homeandaway",
                                          "game_mode_select",
                                          "quor_fe_sub",
                                          "quor_fe_sub_pause",
                                          "quor_set_formations",
                                          "quor_set_formations_pause",
                                          "quor_set_kick_takers",
                                          "quor_set_kick_takers_pause",
                                          "quor_set_formations_extended",
                                          "quor_set_kick_takers_extended",
                                          "game_tm_kick",
                                          "game_sub",
                                          "game_fe_ingame_sub",
                                          "game_tactics",
                                          "game_tm_fe_kick",
                                          "game_fe_sub",
                                          "game_tm_fe_tactics",
                                          "game_general",
                                          "game_replace_team",
                                          "legal_screen_active",
                                          "enterHeavyMode",
                                          "teamlogo_init",
                                          "teamlogo_update",
                                          "teamlogo_shutdown",
                                          "game_demo",
                                          "game_play_music",
                                          "start_quor_mode",
                                          "game_set_tournament_options",
                                          "set_fixture_opponent",
                                          "forfeit_next_user_game",
                                          "quor_squad_init",
                                          "quor_squad_sub",
                                          "quor_squad_cancel",
                                          "tournament_options"};

// Without a season these have nothing to do.
constexpr std::string_view kSeasonCommands[] = {"get_next_user_game",
                                                "multithreaded_get_next_user_game",
                                                "finish_sim",
                                                "quor_squad_commit",
                                                "quor_finals_squad_commit",
                                                "quor_self_destruct",
                                                "set_entered_news",
                                                "set_entered_report",
                                                "set_entered_squad",
                                                "set_entered_teamman",
                                                "set_entered_fixtures",
                                                "set_entered_centralteam",
                                                "set_entered_qualify"};

// In a match these belong to the front end.
constexpr std::string_view kFrontEndCommands[] = {
    "set_situationcreator", "clear_situationcreator", "set_coop",
    "clear_coop",           "clear_homeandaway",      "video_play"};

// A dream match is made of the tables that a season and a match use.
constexpr std::string_view kDreamCommands[] = {"data_player_selected_by_human", "data_selection_done",
                                               "game_kill_dreammatch", "game_delete_dreammatch_teams"};

// Without a session in the network these have nothing to do.
constexpr std::string_view kNetworkCommands[] = {"pc_game_connect",
                                                 "pc_game_connect_cancel",
                                                 "pc_game_host",
                                                 "pc_game_host_cancel",
                                                 "pc_game_network_chat",
                                                 "pc_game_network_chat_clear",
                                                 "pc_game_network_eject",
                                                 "pc_game_network_game_start",
                                                 "pc_game_network_initiate",
                                                 "pc_game_network_join",
                                                 "pc_game_network_leave",
                                                 "pc_game_online_shutdown",
                                                 "data_link_leave",
                                                 "data_link_place",
                                                 "wait_for_other_machine",
                                                 "game_94_58",
                                                 "data_09_switchWhoHasControl"};

// Neither have these without a lobby.
constexpr std::string_view kLobbyCommands[] = {"game_ol_lobby_create_room", "game_ol_lobby_enter_room",
                                               "game_ol_lobby_leave_room",  "data_ol_lobby_game_chat",
                                               "game_ol_send_message",      "game_ol_add_buddy",
                                               "game_ol_block_buddy",       "game_ol_remove_buddy",
                                               "game_ol_unblock_buddy",     "game_ol_find_user",
                                               "game_ol_abusereport",       "game_ol_challenge_user",
                                               "game_ol_challenge_revoke",  "game_ol_challenge_accept",
                                               "game_ol_challenge_decline", "game_ol_stats",
                                               "game_ol_account",           "game_ol_link_cancel",
                                               "CancelRosterDownload",      "data_90_58_cancel",
                                               "game_invitation_cancel"};

// What these answer without a lobby.
constexpr std::pair<std::string_view, std::string_view> kLobbyReplies[] = {
    {"data_ol_add_buddy", "status_add_buddy=0&done=1"},
    {"data_ol_remove_buddy", "status_remove_buddy=0&done=1"},
    {"data_ol_block_buddy", "status_block_buddy=0&done=1"},
    {"data_ol_unblock_buddy", "status_unblock_buddy=0&done=1"},
    {"data_ol_qvmessenger", ""},
    {"data_ol_messages?user_name=ada", ""},
    {"get_buddy_status?userName=ada", ""},
    {"data_get_buddy_num", "buddy_num=0&block_num=0"},
    {"data_ol_messages_waiting", "isWaiting=0&done=1"},
    {"data_ol_lobby_messages", "messagesTotal=0&done=1"},
    {"data_ol_lobby_notifications?action=get", "messageNotify=0&challengeNotify=0&done=1"},
    {"data_ol_lobby_rooms?channel=1", "room_num=0&room_own=0&custom_room_num=0"},
    {"data_ol_lobby_user_num?channel=1&room_type=0&room_name=North", "user_num=0"},
    {"data_ol_room_num_users?room=10_North", "num_users=0&done=1"},
    {"data_ol_lobby_user_list?userName=ada&userPosition=1", "userPing0=0&totalUsers=1&done=1"},
    {"data_ol_lobby_user_stat?userName=ada", "done=1"},
    {"data_ol_lobby_enter_room", "errorCode=Error_GenericErrorP154"},
    {"data_ol_lobby_leave_room", "errorCode=Error_ServerDisconnectP145"},
    {"data_ol_lobby_create_room", "errorCode=Error_ServerDisconnectP145"},
    {"data_ol_find_user", "errorCode=Error_ServerDisconnectP145"},
    {"data_ol_stats", "errorCode=Error_ServerDisconnectP145"},
    {"data_ol_server_news", "errorCode=Error_ServerDisconnectP145"},
    {"data_ol_challenge_revoked", ""},
    {"data_ol_challenge_accepted", "hasAccepted=0&done=1"},
    {"game_ol_challenge_acceptcomplete", "errorCode=Error_ChallengeRevoked"},
    {"data_93_58_status", "status_93_58=0"},
    {"data_get_online_supported_teams",
     "homeSupportedLeagueId=0&homeSupportedTeamId=0&awaySupportedLeagueId=0&"
     "awaySupportedTeamId=0"},
    {"data_81_60_status?index=0", "status_81_60=4"},
    {"launch_qvso", "QVSO=false"},
    {"check_QVSO_failed", "qvso_failed=1"},
    {"qvso_mode", "0"},
    {"data_qvso_team_league", "homeLeagueId=0&homeTeamId=0&awayLeagueId=0&awayTeamId=0"},
    {"loadTOS?filename=../../README.md", ""}};

class Handlers : public FrontEndTest
{
protected:
    void SetUp() override
    {
        FrontEndTest::SetUp();
        BE_exitReason = ExitReason::none;
    }
    void TearDown() override
    {
        TM::Quor::get().resetTeamList();
        GUI::ProfileManager::Get() = {}; // a request for profiles makes the first one
        FrontEndTest::TearDown();
    }

    static void expectNothing(std::span<const std::string_view> commands)
    {
        const std::vector<std::string> before = Lab::listState();
        for (const std::string_view command : commands)
            for (const std::string& arguments : kBadArguments)
            {
                KIVINTEGRATION_doCommand(command, arguments);
                FEJOBS_runAll();
                ASSERT_EQ(Lab::findChanges(before), std::vector<std::string>())
                    << command << " " << arguments.substr(0, 40);
                ASSERT_EQ(BE_exitReason, ExitReason::none) << command;
            }
    }

    static void askEverything()
    {
        for (const std::string_view name : FEHANDLER_names(HandlerKind::data))
            if (FEHANDLER_isWritten(HandlerKind::data, name))
                for (const std::string& arguments : kBadArguments)
                    KIVINTEGRATION_getData(std::string(name) + "?" + arguments);
    }
};

} // namespace

TEST_F(Handlers, changeNothingInTheFrontEndWithoutValidArguments)
{
    askEverything();
    expectNothing(kCommands);
    expectNothing(kSeasonCommands);
    expectNothing(kNetworkCommands);
    for (const std::string name :
         {"connect", "host", "ip_address", "network_chat", "network_chat_editbox", "network_ejected",
          "network_game_started", "network_games", "network_join", "network_machines"})
        EXPECT_EQ(KIVINTEGRATION_getData("pc_data_" + name), "") << name;
    expectNothing(kLobbyCommands);
    KIVINTEGRATION_doCommand("data_90_58_init", "");
    for (const auto& [request, reply] : kLobbyReplies)
        EXPECT_EQ(KIVINTEGRATION_getData(request), reply) << request;
    EXPECT_EQ(KIVINTEGRATION_getData("load_pk_list?side=0"), "");
    EXPECT_EQ(KIVINTEGRATION_getData("quor_player_list?side=0"), "");
}

TEST_F(Handlers, changeNothingInTheFinalsWithoutValidArguments)
{
    ASSERT_TRUE(Lab::enterSeason("finals"));
    askEverything(); // which may simulate what is left
    ASSERT_TRUE(Lab::enterSeason("finals"));
    const auto season = TM::saveSeason();
    expectNothing(kCommands);
    expectNothing(kDreamCommands);
    EXPECT_EQ(TM::saveSeason(), season);
}

TEST_F(Handlers, changeNothingInAMatchWithoutAnOpenMenu)
{
    const auto game = Lab::HeadlessMatch::enter({});
    ASSERT_TRUE(game);
    FE_inFrontEnd = false;
    game->start(1);
    askEverything();
    expectNothing(kCommands);
    expectNothing(kFrontEndCommands);
    expectNothing(kDreamCommands);
}

// The list of games opens the session again after each game.
TEST_F(Handlers, optionsOfTheLastNetworkGameAreForgotten)
{
    constexpr const char* kHalfLength = "OPTIONS/HALF_LENGTH";
    const int own = VAR_getint(kHalfLength);
    KIVINTEGRATION_doCommand("pc_game_online_startup", "");
    VAR_setint(kHalfLength, own + 1);
    KIVINTEGRATION_doCommand("pc_game_online_startup", "");
    EXPECT_EQ(VAR_getint(kHalfLength), own);
    KIVINTEGRATION_doCommand("pc_game_online_shutdown", "");
    EXPECT_EQ(VAR_getint(kHalfLength), own);
}
