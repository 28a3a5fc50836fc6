#include "lab/lobby/lobby_game.h"

#include "app/game.h"
#include "comm/linked_game.h"
#include "input/controllers.h"
#include "lab/fake_device.h"
#include "lab/soak/restless_player.h"
#include "match/core/hash.h"
#include "match/core/match.h"
#include "match/flow/flow_state.h"
#include "platform/window.h"
#include "save/store.h"
#include "shell/moments.h"
#include "shell/state.h"
#include "system/settings.h"
#include "system/shutdown.h"
#include "tm/modes/friendly_mode.h"
#include "tm/modes/situation.h"

namespace Lab
{
namespace
{

struct LobbyGame
{
    RestlessPlayer player;
    LobbyGameReport& report;
    int stepsAfterResult = 0;
};
LobbyGame* s_lobbyGame;

const DeviceState& pressAnything()
{
    const bool isOverMatch = match().flow.screen.has_value();
    return s_lobbyGame->player.advance(
        isOverMatch ? RestlessPlayer::Place::overMatch : RestlessPlayer::Place::match, isOverMatch);
}

const DeviceState& pressNothing()
{
    static const DeviceState nothing;
    return nothing;
}

void watchStep()
{
    if (!s_lobbyGame)
        return;
    LobbyGameReport& report = s_lobbyGame->report;
    ++report.steps;
    report.period = match().state.clock.period;
    if (!(match().state.clock.flags & kClockResultFinal))
        return;
    // Both look at the result for a moment. A slower machine has its last frames by then.
    constexpr int kStepsToLook = 100;
    if (s_lobbyGame->stepsAfterResult++ == 0)
    {
        report.hash = MATCH_hash();
        CONTROLLERS_setdevices(pressNothing);
    }
    else if (s_lobbyGame->stepsAfterResult > kStepsToLook && report.closesInMenus)
    {
        VAR_setint("SKIP_FE", 0); // which has only left out the way to the match
        BE_exitReason = ExitReason::matchOver;
    }
    else if (s_lobbyGame->stepsAfterResult > kStepsToLook)
        APP_quitGame();
}

void closeWindowInMenus()
{
    if (s_lobbyGame && s_lobbyGame->report.ended)
        APP_quitGame();
}

// Nobody reads why the match has ended early.
void leaveBrokenMatch()
{
    if (s_lobbyGame && s_lobbyGame->stepsAfterResult == 0 && match().flow.screen == MatchScreen::disconnected)
        BE_exitReason = ExitReason::frontEnd;
}

void watchEnd()
{
    if (!s_lobbyGame)
        return;
    const auto& teams = match().statistics.teams;
    s_lobbyGame->report.goals = {teams[0].goals, teams[1].goals};
    s_lobbyGame->report.ended = true;
    CONTROLLERS_setdevices(pressNothing); // no key may interrupt the way back to the lobby
}

// The home side leads shortly before half time, so that somebody wins.
void beginInSituation()
{
    if (!s_lobbyGame)
        return;
    TM::SituationCreator{.timeLeft = 1, .scores = {2, 1}}.apply();
    TM::setFriendlyMode(MatchMode::situation);
}

const ShellStep kSituation(FrontEndExit::modes, "lab lobby", beginInSituation);
const ShellStep kStep(MatchStep::period, "lab lobby", watchStep);
const ShellStep kBroken(MatchStep::menus, "lab lobby", leaveBrokenMatch);
const ShellStep kBrokenInPause(PausedMatchStep::menus, "lab lobby", leaveBrokenMatch);
const ShellStep kEnd(MatchEnd::poses, "lab lobby", watchEnd);
const ShellStep kClose(FrontEndStep::afterMenus, "lab lobby", closeWindowInMenus);

} // namespace

void runLobbyGame(std::vector<std::string> settings, std::uint32_t seed, LobbyGameReport& report)
{
    LobbyGame game{.player = RestlessPlayer(seed), .report = report};
    WINDOW_useNoScreen();
    useFakeDevice();
    GAME_init(std::move(settings)); // which goes through the lobby
    s_lobbyGame = &game;
    CONTROLLERS_setdevices(pressAnything);
    COMM_get().onWaiting = [](const Comm::Waiting&) { return true; }; // whatever is pressed
    GAME_main();
    CONTROLLERS_setdevices(nullptr);
    SAVE_waitForWrites();
    SHUTDOWN_exit(0);
}

} // namespace Lab
