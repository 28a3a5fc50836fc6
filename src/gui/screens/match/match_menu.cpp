#include "gui/screens/match/match_menu.h"

#include "gui/host/cursor.h"
#include "gui/host/integration.h"
#include "gui/host/screen_guard.h"
#include "gui/screens/flow.h"
#include "gui/screens/network/session.h"
#include "input/input_system.h"
#include "input/machines.h"
#include "input/sides.h"
#include "kiv/host/player.h"
#include "match/core/commands.h"
#include "match/core/events.h"
#include "match/core/hooks.h"
#include "match/core/match.h"
#include "match/flow/flow_state.h"
#include "match/flow/online.h"
#include "pres/popups/popups.h"
#include "shell/moments.h"
#include "shell/state.h"
#include "system/settings.h"

namespace
{

bool s_suspendedRecording = false; // by this menu

std::string screenFor(MatchScreen kind)
{
    const bool demo = VAR_getint("GUI_DEMO_FLOW");
    const std::string pause = demo ? "demo/B1d_paus" : "pause/B1_pause";
    switch (kind)
    {
    case MatchScreen::pause:
    case MatchScreen::padMissing:
        return VAR_getint("PRACTICE_MODE") ? "pause/B3a_pse" : pause;
    case MatchScreen::periodBreak:
        return pause;
    case MatchScreen::draw:
        return "pause/B14a_drw";
    case MatchScreen::fullTime:
        return FLOW_isOnline() ? "pause/B14de_ol" : demo ? "demo/B14bd_fn" : "pause/B14b_fnl";
    case MatchScreen::disconnected:
        return "online/70_ps2";
    case MatchScreen::outOfSync:
        return VAR_getint("ONLINE_NOTIFY_ON_OOS") ? "online/71_ps2" : "online/70_ps2";
    default:
        return "pause/B1_pause";
    }
}

int pressingController()
{
    for (int pad = 0; pad < kPadsOfMachine; ++pad)
        if (INPUTSYS_readpad(pad, FE_menuMachine) & Button::start)
            return pad;
    return -1;
}

// Returns the number, from 1, of a controller that plays and is unplugged.
int findPulledController()
{
    for (int pad = 0; pad < kPadsOfMachine; ++pad)
        if (INPUTSYS_getside(FE_menuMachine, pad) != InputSide::none &&
            INPUTSYS_ismissing(FE_menuMachine * kPadsOfMachine + pad))
            return pad + 1;
    return 0;
}

// Only the match is halted, not the clock: the match's flow can show highlights behind the menu.
void openMenu(const ScreenEvent& screen)
{
    GUI::NETWORK_openMatchMenu(screen.kind);
    FE_matchMenu = {.kind = screen.kind,
                    .pauses = screen.pauses,
                    .allowedPauses = screen.allowedPauses,
                    .controller = pressingController(),
                    .pulledController = screen.kind == MatchScreen::padMissing ? findPulledController() : 0,
                    .isOpen = true};
    s_suspendedRecording = !MATCH_hooks.replay.isRecordingSuspended();
    if (s_suspendedRecording)
        MATCH_hooks.replay.suspendRecording(true);
    INPUTSYS_setmode(InputMode::menu);
    POPUP_reset();
    FE_setUiOverMatch(true);
    FE_restartMatchMenu();
    // A pause belongs to whoever has just pressed for it. All other screens come by themselves, and so does a
    // pause that has waited for the ball.
    const bool isPause = screen.kind == MatchScreen::pause || screen.kind == MatchScreen::padMissing;
    if (isPause && INPUTSYS_anynewbutton() & Button::start)
        SCREENGUARD_letThrough(FE_matchMenu.controller);
}

// Applies changes of side; a pad that was unplugged gives up its place.
void applySides()
{
    if (VAR_getint("PRACTICE_MODE") || MATCH_hooks.link.isActive())
        return;
    INPUTSYS_unassigninactive();
    AICMD_recordSides();
    AICMD_endFrame();
}

void closeMenu()
{
    if (!std::exchange(FE_matchMenu.isOpen, false))
        return;
    FE_nextScreen.clear(); // the player has skipped the screen before the menu could show it
    INPUTSYS_setmode(InputMode::match);
    for (const char* level : {"_level0", "_level8"})
        KivLoadMovieInto("", level);
    FE_setUiOverMatch(false);
    CURSOR_hide();
    applySides();
    if (std::exchange(s_suspendedRecording, false))
        MATCH_hooks.replay.suspendRecording(false);
}

void onMatchScreen(GameEvent event, const EventPayload& payload)
{
    const auto screen = EVENT_read<ScreenEvent>(payload);
    if (event == GameEvent::matchScreenClosed)
        closeMenu();
    else if (KIVINTEGRATION_isRunning() && !VAR_getint("SUPER_SOAK"))
        openMenu(screen);
}

// If nobody can see the menu, each screen closes by itself, and the last one ends the match.
void answerUnseenScreen()
{
    const std::optional<MatchScreen> screen = match().flow.screen;
    if (!screen || FE_matchMenu.isOpen)
        return;
    if (screen == MatchScreen::fullTime || screen == MatchScreen::draw)
        BE_exitReason = ExitReason::matchOver;
    EVENT_post(GameEvent::matchScreenClosed, ScreenEvent{*screen});
}

void FE_registerPauseEvents()
{
    EVENT_register(GameEvent::matchScreenShown, onMatchScreen);
    EVENT_register(GameEvent::matchScreenClosed, onMatchScreen);
}

// A match that is left while its menu is open, by closing the window for example.
void forgetMenu()
{
    FE_matchMenu = {};
}

const ShellStep kRegister(MatchEntry::finished, "match menu", FE_registerPauseEvents);
const ShellStep kUnseen(MatchStep::period, "match menu", answerUnseenScreen);
const ShellStep kForget(MatchEnd::menus, "match menu", forgetMenu);

} // namespace

void FE_restartMatchMenu()
{
    FE_nextScreen = screenFor(FE_matchMenu.kind);
    SCREENGUARD_begin();
    FE_loadGlobalMovie();
}

void FE_resumeMatch()
{
    KivLoadMovieInto("", "_level0"); // before the match can show a popup there
    EVENT_post(GameEvent::matchScreenClosed, ScreenEvent{FE_matchMenu.kind});
}

void FE_closePauseMenu()
{
    BE_exitReason = ExitReason::frontEnd;
    MATCH_hooks.link.stop();
    FE_menuMachine = INPUTSYS_thisMachine;
    FE_resumeMatch();
}
