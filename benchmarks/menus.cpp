// The menus through the game's own host, on an adapter that draws nothing.
#include "hot_path.h"
#include "lab/menu/lobby_company.h"
#include "lab/menu/menu_session.h"
#include "lab/menu/season_state.h"
#include "render/frame/renderer.h"
#include "shell/jobs.h"
#include "shell/requests/handlers.h"
#include "system/print.h"
#include "system/threads.h"

namespace
{

struct QuietMenus
{
    QuietMenus()
    {
        PRINT_enablechannel(PrintChannel::general, false);
        if (!Lab::startMenus({"DISPLAY/WIDTH=1920", "DISPLAY/HEIGHT=1080"}, false))
            std::abort();
    }
    ~QuietMenus()
    {
        SGR_shutdown();
        PRINT_enablechannel(PrintChannel::general, false);
    }
};

} // namespace

HOT_PATH("menus: a request with three arguments", at_most(1, "us"))
{
    for (auto _ : state)
        benchmark::DoNotOptimize(
            KIVINTEGRATION_getData("controlmap_waiting?controllerIndex=0&index=9&from=bench"));
}

HOT_PATH("menus: a squad by database_query", at_most(200, "us"))
{
    const QuietMenus menus;
    for (auto _ : state)
        benchmark::DoNotOptimize(KIVINTEGRATION_getData(
            "database_query?q=select jerseynumber position _name pace passing _overall "
            "from teamplayerlinks join players where teamid eq 1318 sortby position"));
}

HOT_PATH("menus: update and draw the gallery", at_most(0.5, "ms"))
{
    const QuietMenus menus;
    Lab::MenuSession session("example/gallery");
    session.play("r1");
    for (auto _ : state)
    {
        session.step();
        session.draw();
    }
}

HOT_PATH("menus: a change of screen at 1920 x 1080", at_most(16, "ms"))
{
    const QuietMenus menus;
    Lab::MenuSession session("main/01_main");
    session.play("down");
    for (int count = 0; auto _ : state)
    {
        session.press(count++ % 2 ? "triangle" : "cross", Lab::MenuDevice::pad);
        session.draw();
    }
}

HOT_PATH("menus: all that a season's hub asks", at_most(1, "ms"))
{
    const QuietMenus menus;
    const Lab::MenuSession session("main/01_main"); // which chooses a language
    Lab::enterSeason("final");
    for (auto _ : state)
        for (const char* const request :
             {"quor_mode_return_from_be", "quor_mode_get_next_teams", "quor_336_is_knockout", "quor_336_info",
              "quor_336_fixture", "quor_mode_get_ticker_text", "get_match_list?teamId=1335",
              "get_league_data", "get_knockout_data?mode=1"})
            benchmark::DoNotOptimize(KIVINTEGRATION_getData(request));
    KIVINTEGRATION_doCommand("game_mode_reset", "");
}

HOT_PATH("menus: the figures of all players of 51 sides read", at_most(5, "ms"))
{
    const QuietMenus menus;
    const Lab::MenuSession session("main/01_main");
    Lab::enterSeason("qualifying");
    for (auto _ : state)
    {
        KIVINTEGRATION_doCommand("clear_stats_cache", "");
        KIVINTEGRATION_doCommand("begin_loading_player_stats", "");
        FEJOBS_runAll();
    }
    KIVINTEGRATION_doCommand("game_mode_reset", "");
}

HOT_PATH("menus: two sorted tables and the leaders", at_most(3, "ms"))
{
    const QuietMenus menus;
    const Lab::MenuSession session("main/01_main");
    Lab::enterSeason("qualifying");
    KIVINTEGRATION_doCommand("begin_loading_player_stats", "");
    FEJOBS_runAll();
    for (int turn = 0; auto _ : state)
    {
        const std::string order = "sortColumn=3&sortDir=" + std::to_string(++turn % 2);
        for (const std::string& request :
             {"quor_stats_player?teamId=1335&" + order, "quor_stats_team?" + order,
              std::string("data_leaders_board_info?teamId=0&option=0")})
            benchmark::DoNotOptimize(KIVINTEGRATION_getData(request));
    }
    KIVINTEGRATION_doCommand("clear_stats_cache", "");
    KIVINTEGRATION_doCommand("game_mode_reset", "");
}

HOT_PATH("menus: the free players of a position", at_most(1, "ms"))
{
    const QuietMenus menus;
    const Lab::MenuSession session("main/01_main");
    for (auto _ : state)
        benchmark::DoNotOptimize(KIVINTEGRATION_getData("game_player_info?teamid=-1&position=4"));
    KIVINTEGRATION_doCommand("game_delete_dreammatch_teams", "");
}

static const std::string kBothTeams = "home=1354&away=1335";

HOT_PATH("menus: the sheets of both sides loaded", at_most(0.5, "ms"))
{
    const QuietMenus menus;
    for (auto _ : state)
        KIVINTEGRATION_doCommand("quor_init_team_mgmt", kBothTeams);
    KIVINTEGRATION_doCommand("quor_commit_changes", "");
}

HOT_PATH("menus: a squad by quor_player_list", at_most(50, "us"))
{
    const QuietMenus menus;
    KIVINTEGRATION_doCommand("quor_init_team_mgmt", kBothTeams);
    for (auto _ : state)
        benchmark::DoNotOptimize(KIVINTEGRATION_getData("quor_player_list?side=0"));
    KIVINTEGRATION_doCommand("quor_commit_changes", "");
}

HOT_PATH("menus: update and draw the line-up", at_most(0.5, "ms"))
{
    const QuietMenus menus;
    Lab::MenuSession session("team/lineup");
    session.play("down");
    for (auto _ : state)
    {
        session.step();
        session.draw();
    }
}

HOT_PATH("menus: update and draw the lobby with 50 people", at_most(0.5, "ms"))
{
    constexpr int kPeople = 49, kLinesPerSecond = 1; // and the player himself
    constexpr int kPatience = 10'000;                // frames, until everybody has come
    const Lab::LobbyCompany company(kPeople, kLinesPerSecond);
    const QuietMenus menus;
    Lab::gSessionCompany = &company;
    Lab::MenuSession session("online/lobby");
    const auto isFull = []
    { return KIVINTEGRATION_getData("data_ol_lobby_user_list").find("totalUsers=51&") != std::string::npos; };
    for (int i = 0; !isFull() && i < kPatience; ++i, THREAD_sleep(1))
        session.step();
    if (!isFull())
        state.SkipWithError("the people do not come");
    for (auto _ : state)
    {
        session.step();
        session.draw();
    }
    Lab::gSessionCompany = nullptr;
    Lab::LobbyCompany::leave();
}
