#include "app/frame.h"

#include "file/loader.h"
#include "platform/clock.h"
#include "platform/window.h"
#include "render/frame/renderer.h"
#include "render/frame/statistics.h"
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
    RENDERSTATS_update();
}

// One sleep to the very moment. Whoever sleeps by whole milliseconds is early or late by half of one.
static void sleepUntil(std::uint64_t moment)
{
    if (const std::uint64_t now = PLATFORM_nanoseconds(); now < moment)
        std::this_thread::sleep_for(std::chrono::nanoseconds(moment - now));
}

void FRAME_wait(const FrameClock& clock)
{
    sleepUntil(clock.next());
}

void FRAME_waitForScreen(const FrameClock& clock, std::uint64_t frameBegan)
{
    // A little less than a refresh, so that vertical sync sets the pace wherever it is on.
    constexpr std::uint64_t kNanosecondsTimesHertz = 900'000'000;
    const int refreshRate = WINDOW_refreshRate();
    sleepUntil(refreshRate > 0 ? frameBegan + kNanosecondsTimesHertz / std::uint64_t(refreshRate)
                               : clock.next());
}
