// The main window, and what its user does to it from outside.

#include "platform/window.h"

#include "shell/moments.h"
#include "shell/state.h"
#include "system/periodic.h"
#include "system/print.h"
#include "system/settings.h"

static std::unique_ptr<Window> s_window;

static bool handleMessage(const WindowMessage& message)
{
    switch (message.kind)
    {
    case WindowMessage::close:
        APP_quitGame();
        return true;
    case WindowMessage::focusLost:
        APP_focusLost = true;
        return true;
    case WindowMessage::focusGained:
        APP_focusLost = false;
        return true;
    default:
        return false;
    }
}

static void openWindow()
{
    const char* const title = VAR_getint("DEMO_MODE") ? "FROV QUOR 2004 - Demo" : "FROV QUOR 2004";
    s_window = WINDOW_open(title, 640, 480, WindowStyle::framed);
    if (!s_window)
        ERROR_report("GAME_init - there can be no window\n");
    setmainwindow(s_window.get());
    setwindowhandler(handleMessage);
    SYNCTASK_add(WINDOW_pump, 0, 0);
}

static const ShellStep kWindow(StartUp::window, "window", openWindow);
