// Stand-in: waits for the menus. Until then the front end is a plain colour, the window's title says what is
// pressed, and front end and match end when they are asked to.

#include "input/input_system.h"
#include "match/core/events.h"
#include "match/core/match.h"
#include "render/frame/renderer.h"
#include "shell/moments.h"
#include "shell/state.h"
#include "system/print.h"

static int pressed()
{
    int buttons = 0;
    for (int pad = 0; pad < kPadsOfMachine; ++pad)
        buttons |= INPUTSYS_getcontrol(0, pad).buttons;
    return buttons;
}

static void stepMenu()
{
    if (pressed() & Button::triangle)
        APP_quitGame();
    else if (pressed() & (Button::cross | Button::start))
        FE_inFrontEnd = false;
}

// Stand-in: waits for the menus over the match. Each screen closes after a second; the final one ends the
// match.
static void answerMatchScreen()
{
    constexpr int kShownFrames = 60;
    static int frames = 0;
    const auto screen = match().flow.screen;
    frames = screen ? frames + 1 : 0;
    if (frames < kShownFrames)
        return;
    PRINT_message("match screen %d at %d-%d\n", int(*screen), match().statistics.teams[0].goals,
                  match().statistics.teams[1].goals);
    if (screen == MatchScreen::fullTime)
        BE_exitReason = ExitReason::matchOver;
    EVENT_post(GameEvent::matchScreenClosed, ScreenEvent{*screen});
}

static void stepMatch()
{
    answerMatchScreen();
    if (pressed() & Button::start)
        BE_exitReason = ExitReason::frontEnd;
}

static void show()
{
    if (!SGR_isInitialised())
        return;
    const bool menu = INPUTSYS_getmode() == InputMode::menu;
    if (menu)
        SGR_getMainViewPort().SetClearColour(0xFF203C64);

    static std::string shown;
    const std::string title =
        (menu ? "Front end: Enter starts a match, Escape leaves" : "Match: Escape leaves") +
        BUTTONS_name(INPUTSYS_anybutton());
    if (title != shown)
        getmainwindow()->setTitle(title);
    shown = title;
}

static const ShellStep kMenu(FrontEndStep::menus, "empty room", stepMenu);
static const ShellStep kMatch(MatchStep::period, "empty room", stepMatch);
static const ShellStep kPicture(Picture::scene, "empty room", show);
