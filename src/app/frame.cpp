#include "app/frame.h"

#include "file/loader.h"
#include "platform/clock.h"
#include "render/frame/renderer.h"
#include "shell/moments.h"
#include "system/periodic.h"

void FRAME_begin()
{
    SYNCTASK_run();
    System::AsynchLoader::get().update();
}

void FRAME_show()
{
    if (!SGR_isInitialised()) // in tests of the flow alone
        return SHELL_run<Picture>();
    SGR_beginFrame(FrameClear::yes);
    SHELL_run<Picture>();
    SGR_endFrame();
}

void FRAME_wait(const FrameClock& clock)
{
    // One sleep to the very moment. Whoever sleeps by whole milliseconds is early or late by half of one.
    const std::uint64_t now = PLATFORM_nanoseconds(), next = clock.next();
    if (now < next)
        std::this_thread::sleep_for(std::chrono::nanoseconds(next - now));
}
