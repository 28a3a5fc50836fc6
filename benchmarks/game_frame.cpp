// The running game: what a frame costs the main thread, from the walk-out on through half-time, in the
// program's own loop and with everything that belongs to it.

#include "app/game.h"
#include "hot_path.h"
#include "input/controllers.h"
#include "lab/menu/menu_session.h"
#include "match/core/match.h"
#include "match/flow/flow_state.h"
#include "platform/clock.h"
#include "platform/gpu/fake.h"
#include "platform/window.h"
#include "render/frame/renderer.h"
#include "shell/moments.h"
#include "shell/state.h"
#include "system/print.h"

namespace
{

struct FrameTimes
{
    double total = 0, longest = 0; // seconds
    int count = 0;

    void add(double seconds)
    {
        total += seconds;
        longest = std::max(longest, seconds);
        ++count;
    }
};

// In the simulated time of a match of two minutes, without a screen and with the sound mixed for nobody.
FrameTimes playMatch()
{
    constexpr int kFrames = 13'000, kFramesBetweenPresses = 40;
    FrameTimes times;
    std::uint64_t began = 0; // by this thread's processor time; 0 while a period is set up
    DeviceState devices;
    int framesOverMatch = 0;
    PRINT_enablechannel(PrintChannel::general, false);
    WINDOW_useNoScreen();
    PLATFORM_simulateClock();
    SGR_detectAdapter(std::make_unique<FakeGpuSystem>());
    GAME_init(
        {"SKIP_FE=1", "HALF_SECONDS=60", "RANDOM_SEED=7", "SOUND_DEVICE=0", "SAVE_FOLDER=/proc/nowhere"});
    const ShellStep period(PeriodStart::simulation, "benchmark", [&] { began = 0; });
    const ShellStep end(MatchEnd::simulation, "benchmark", APP_quitGame);
    // Each frame asks for its input once.
    CONTROLLERS_setdevices(
        [&]() -> const DeviceState&
        {
            if (began)
                times.add(double(PLATFORM_threadNanoseconds() - began) * 1e-9);
            if (times.count == kFrames)
                APP_quitGame();
            const bool presses = match().flow.screen && ++framesOverMatch % kFramesBetweenPresses == 0;
            Lab::holdKey(devices, "cross", Lab::MenuDevice::keyboard, presses);
            began = PLATFORM_threadNanoseconds();
            return devices;
        });
    GAME_main();
    CONTROLLERS_setdevices(nullptr);
    return times;
}

} // namespace

HOT_PATH("game: a whole frame on average", at_most(2, "ms"))
{
    for (auto _ : state)
    {
        const FrameTimes times = playMatch();
        state.counters["seconds"] = times.total / times.count;
    }
}

HOT_PATH("game: the longest frame from the walk-out on", at_most(8, "ms"))
{
    for (auto _ : state)
        state.counters["seconds"] = playMatch().longest;
}
