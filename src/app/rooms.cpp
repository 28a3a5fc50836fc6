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

// Start resumes, and select leaves the match. A pad that was pulled out gives its place to another device.
static void answerPause(MatchScreen screen)
{
    if (INPUTSYS_anynewbutton() & Button::select)
        BE_exitReason = ExitReason::frontEnd;
    if (!(INPUTSYS_anynewbutton() & Button::start))
        return;
    if (screen == MatchScreen::padMissing)
    {
        INPUTSYS_unassigninactive();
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

static const ShellStep kMatch(MatchStep::period, "empty room", answerMatchScreen);
static const ShellStep kPicture(Picture::scene, "empty room", show);
