/*
 * Opens the program's main display with one view port and sets both up from the stored settings.
 * DISPLAY_open creates the manager, the display and the port, then calls DISPLAY_apply, which can
 * run again later to apply changed settings.
 */
#include "qvgl/display/main_display.h"

#include "qvgl/display/display_manager.h"
#include "system/print.h"
#include "system/settings.h"
#include "system/shutdown.h"

static std::unique_ptr<QVGL::DisplayManager> s_manager;
// Its pointers refer to objects that s_manager owns.
static MainDisplay s_main = {};

// Each of the two needs the one before.
static void setPresentation(QVGL::PCDisplay& display)
{
    constexpr std::size_t kEnough = 26 << 20;
    const int mode = VAR_getint("VSYNC_MODE");
    // Mode 1 means no vsync and one back buffer, 2 adds vsync, and 3 adds a second buffer. With
    // other values, 26 MiB of video memory or more selects the same as 3, less the same as 1.
    const bool both = mode == 3 || (mode != 1 && mode != 2 && display.GetVideoMemory() >= kEnough);
    display.SetVSync(both || mode == 2);
    display.SetBackBufferCount(both ? 2 : 1);
}

void DISPLAY_apply()
{
    QVGL::PCDisplay& display = *s_main.display;
    const auto width = float(VAR_getint("DISPLAY/WIDTH")), height = float(VAR_getint("DISPLAY/HEIGHT"));
    display.SetResolution(width, height);
    display.SetColourDepth(32);
    display.SetDepthBits(24);
    display.SetStencilBits(8);
    display.SetWindowMode(VAR_getint("DISPLAY/WINDOWED") ? QVGL::WindowMode::windowed
                                                         : QVGL::WindowMode::fullScreen);
    setPresentation(display);
    // Before the first Open this value is stored and sent during device setup.
    display.SetGamma(VAR_getfloat("DISPLAY/GAMMA"));
    // The settings above must come first, since Open reads them.
    if (!display.Open())
        ERROR_report("DISPLAY_open - %s\n", s_manager->GetProblem().c_str());
    s_main.screen->SetRect(0, 0, width, height, 0, 1);
}

const MainDisplay& DISPLAY_open(std::string_view title)
{
    if (!WINDOW_hasScreen())
        PRINT_message("DISPLAY_open - there is no screen: the picture is drawn in memory\n");
    s_manager = std::make_unique<QVGL::DisplayManager>();
    if (!s_manager->Init())
        ERROR_report("DISPLAY_open - %s\n", s_manager->GetProblem().c_str());
    SHUTDOWN_add([] { s_manager.reset(); });
    s_main.display = s_manager->CreateDisplay();
    // A title that is too long is refused, and the default one stays.
    s_main.display->SetWindowTitle(title);
    // DISPLAY_apply sets this port's rectangle, so the port must exist by then.
    s_main.screen = s_main.display->CreateViewPort();
    DISPLAY_apply();
    return s_main;
}
