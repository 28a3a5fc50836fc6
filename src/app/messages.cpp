// What the user does to the main window from outside, and the task that hears of it in every loop and wait.

#include "platform/instance.h"
#include "platform/window.h"
#include "shell/focus.h"
#include "shell/moments.h"
#include "shell/state.h"
#include "system/periodic.h"
#include "system/timer.h"

static bool handleMessage(const WindowMessage& message)
{
    switch (message.kind)
    {
    case WindowMessage::close:
        APP_quitGame();
        return true;
    case WindowMessage::focusLost:
        APP_reportFocus(false);
        return true;
    case WindowMessage::focusGained:
        APP_reportFocus(true);
        return true;
    default:
        return false;
    }
}

static void answerSecondStart()
{
    Window* const window = getmainwindow();
    if (!INSTANCE_wasCalled() || !window)
        return;
    window->restore();
    window->focus();
}

static void listen()
{
    setwindowhandler(handleMessage);
    SYNCTASK_add(WINDOW_pump, 0, 0);
    SYNCTASK_add(answerSecondStart, TIMER_getfrequency() / 4, 0);
}

static const ShellStep kMessages(StartUp::window, "messages", listen);
