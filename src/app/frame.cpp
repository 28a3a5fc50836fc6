#include "app/frame.h"

#include "file/loader.h"
#include "platform/clock.h"
#include "qvgl/display/main_display.h"
#include "shell/moments.h"
#include "system/periodic.h"
#include "system/settings.h"

static const MainDisplay* s_main; // null in tests of the flow alone

static const ShellStep kDisplay(StartUp::window, "display",
                                []
                                {
                                    const bool demo = VAR_getint("DEMO_MODE");
                                    s_main = &DISPLAY_open(demo ? "FROV QUOR 2004 - Demo" : "FROV QUOR 2004");
                                });

void FRAME_begin()
{
    if (s_main)
        s_main->display->PumpMessages();
    SYNCTASK_run();
    System::AsynchLoader::get().update();
}

void FRAME_show()
{
    if (!s_main)
        return SHELL_run<Picture>();
    s_main->screen->Begin();
    SHELL_run<Picture>();
    s_main->screen->End();
    s_main->display->Flip();
}

void FRAME_wait(const FrameClock& clock)
{
    // One sleep to the very moment. Whoever sleeps by whole milliseconds is early or late by half of one.
    const std::uint64_t now = PLATFORM_nanoseconds(), next = clock.next();
    if (now < next)
        std::this_thread::sleep_for(std::chrono::nanoseconds(next - now));
}
