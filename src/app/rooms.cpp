// Stand-in: waits for the screens around a match. Until then sides are chosen here, and the window's title
// says how a pause is left.

#include "app/display.h"
#include "input/input_system.h"
#include "input/sides.h"
#include "match/core/commands.h"
#include "match/core/events.h"
#include "match/core/match.h"
#include "render/frame/renderer.h"
#include "shell/moments.h"
#include "shell/state.h"
#include "system/print.h"

// Stand-in: waits for the screen on which sides are chosen. While nobody is on a side, the first pad, or else
// the keyboard, plays at home. Returns whether it has just joined.
static bool joinHomeSide()
{
    if (INPUTSYS_countside(InputSide::home) + INPUTSYS_countside(InputSide::away) > 0)
        return false;
    for (const int pad : {1, 2, 3, 0})
        if (INPUTSYS_getframe().machines[0].pads[pad].flags & PadBlock::present)
            return INPUTSYS_assignside(0, InputSide::home, pad);
    return false;
}

static void chooseSides()
{
    INPUTSYS_unassigninactive();
    joinHomeSide();
}

// Start resumes, and select leaves the match. A pad that was pulled out gives its place to another device.
static void answerPause(MatchScreen screen)
{
    if (INPUTSYS_anynewbutton() & Button::select)
        BE_exitReason = ExitReason::frontEnd;
    if (!(INPUTSYS_anynewbutton() & Button::start))
        return;
    if (screen == MatchScreen::padMissing)
    {
        chooseSides();
        AICMD_recordSides();
        AICMD_endFrame();
    }
    EVENT_post(GameEvent::matchScreenClosed, ScreenEvent{screen});
}

static bool isPause(std::optional<MatchScreen> screen)
{
    return screen == MatchScreen::pause || screen == MatchScreen::padMissing;
}

// Stand-in: waits for the menus over the match. Each screen but the pause closes after a second; the final
// one ends the match.
static void answerMatchScreen()
{
    constexpr int kShownFrames = 60;
    static int frames = 0;
    const auto screen = match().flow.screen;
    frames = screen ? frames + 1 : 0;
    if (isPause(screen))
    {
        if (frames > 1) // the press that has opened the pause does not close it
            answerPause(*screen);
        return;
    }
    if (frames < kShownFrames)
        return;
    PRINT_message("match screen %d at %d-%d\n", int(*screen), match().statistics.teams[0].goals,
                  match().statistics.teams[1].goals);
    if (screen == MatchScreen::fullTime || screen == MatchScreen::draw) // nobody can choose a decider yet
        BE_exitReason = ExitReason::matchOver;
    EVENT_post(GameEvent::matchScreenClosed, ScreenEvent{*screen});
}

static void stepMatch()
{
    if (joinHomeSide()) // a match that skips the front end begins before any device was read
        AICMD_recordSides();
    answerMatchScreen();
}

static const char* hint()
{
    if (INPUTSYS_getmode() == InputMode::menu)
        return APP_windowTitle();
    return isPause(match().flow.screen) ? "Paused: Escape resumes, Space leaves" : "Match: Escape pauses";
}

static void show()
{
    if (!SGR_isInitialised())
        return;
    static std::string shown;
    const std::string title = hint();
    if (title != shown)
        getmainwindow()->setTitle(title);
    shown = title;
}

static const ShellStep kSides(MatchStart::sheets, "empty room", chooseSides);
static const ShellStep kMatch(MatchStep::period, "empty room", stepMatch);
static const ShellStep kPicture(Picture::scene, "empty room", show);
