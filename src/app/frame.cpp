#include "app/frame.h"

#include "file/loader.h"
#include "gui/host/pad_input.h"
#include "input/input_system.h"
#include "input/recording.h"
#include "platform/clock.h"
#include "platform/window.h"
#include "render/frame/renderer.h"
#include "render/frame/statistics.h"
#include "shell/moments.h"
#include "system/periodic.h"

static bool needsPicture()
{
    return INPUTSYS_getmode() == InputMode::menu && (CLOCK_islinked() || RECORDING_isActive()) &&
           FE_isPointerActive();
}

bool StepInput::fetch()
{
    if (!m_isKept && !INPUTSYS_fetch())
        return false;
    m_isKept = !m_isDrawn && needsPicture();
    if (m_isKept)
        return false;
    m_isDrawn = false;
    return true;
}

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

void FRAME_wait(const FrameClock& clock)
{
    PLATFORM_sleepUntil(clock.next());
}

void FRAME_waitForScreen(const FrameClock& clock, std::uint64_t frameBegan)
{
    // A little less than a refresh, so that vertical sync sets the pace wherever it is on.
    constexpr std::uint64_t kNanosecondsTimesHertz = 900'000'000;
    const int refreshRate = WINDOW_refreshRate();
    PLATFORM_sleepUntil(refreshRate > 0 ? frameBegan + kNanosecondsTimesHertz / std::uint64_t(refreshRate)
                                        : clock.next());
}
