#include "app/match.h"

#include "app/frame.h"
#include "input/input_system.h"
#include "platform/clock.h"
#include "shell/moments.h"
#include "shell/state.h"
#include "system/print.h"
#include "system/settings.h"

static constexpr int kMostSteps = 10; // to catch up with the clock, for one picture

// In the order of MatchEntry.
static constexpr const char* kEntryBlocks[] = {
    "BE Enter",        "Asynchloader init", "SKUBE enter",       "BECOMM init",    "BESIM init",
    "Script init",     "Choreo init",       "BE START GAME",     "Audio Pre-init", "WV init",
    "DB purge for BE", "RM init",           "ASYNCH LOAD FILES", "RM all loaded",  "AUDIO init",
    "SYS device init", "BEREP init",        "BE ENTER FINISHED"};
static_assert(std::size(kEntryBlocks) == std::size_t(MatchEntry::finished) + 1);

namespace
{

// How even the frames of a match were.
struct FramePace
{
    int steps = 0;
    std::uint64_t duration = 0, longestFrame = 0; // nanoseconds; a frame lasts from one picture to the next
};

} // namespace

static FramePace s_pace;

void BE_enter()
{
    BE_exitReason = ExitReason::none;
    INPUTSYS_setmode(InputMode::match);
    const auto& steps = ShellStep<MatchEntry>::all();
    auto step = steps.begin();
    for (std::size_t block = 0; block < std::size(kEntryBlocks); ++block)
    {
        const std::uint64_t begin = PLATFORM_nanoseconds();
        for (; step != steps.end() && (*step)->place() == MatchEntry(block); ++step)
            (*step)->run();
        PRINT_channelmessage(PrintChannel::system, "\n<******>\n *  %f  : %s\n<******>\n\n",
                             double(PLATFORM_nanoseconds() - begin) * 1e-9, kEntryBlocks[block]);
    }
}

static void runSteps(int most, StepInput& input)
{
    FrameClock& clock = CLOCK_get();
    // With other machines, the frames that have arrived set the pace.
    const bool linked = CLOCK_islinked();
    for (int i = 0; i < most && BE_exitReason == ExitReason::none; ++i)
    {
        const bool paused = CLOCK_isPaused();
        if (!linked && !paused && !clock.due())
            return;
        if (!input.fetch())
            return clock.hold(); // another machine's input is on its way, or the picture comes first
        if (paused)
        {
            SHELL_run<PausedMatchStep>(); // the menu that will end the pause
            if (!linked)
                return;
            continue;
        }
        clock.take();
        SHELL_run<MatchStep>();
        ++s_pace.steps;
        if (!linked && CLOCK_isPaused())
            return;
    }
}

static void runPeriod()
{
    const int mostSteps = VAR_getint("RENDER_EVERY_AI_FRAME") ? 1 : kMostSteps;
    std::uint64_t shown = 0;
    StepInput input;
    for (;;)
    {
        const std::uint64_t began = PLATFORM_nanoseconds();
        FRAME_begin();
        CLOCK_tick();
        runSteps(mostSteps, input);
        if (BE_exitReason != ExitReason::none)
            break;
        FRAME_show();
        input.notePicture();
        const std::uint64_t now = PLATFORM_nanoseconds();
        if (shown)
        {
            s_pace.longestFrame = std::max(s_pace.longestFrame, now - shown);
            s_pace.duration += now - shown;
        }
        shown = now;
        CLOCK_isPaused() ? FRAME_wait(CLOCK_get()) : FRAME_waitForScreen(CLOCK_get(), began);
    }
}

void BE_run()
{
    s_pace = {};
    SHELL_run<MatchStart>();
    for (;;)
    {
        SHELL_run<PeriodStart>();
        CLOCK_reset(); // what the start took is no time of the match
        runPeriod();
        const ExitReason reason = BE_exitReason;
        if (reason != ExitReason::nextPeriod && reason != ExitReason::playAgain)
            break;
        BE_exitReason = ExitReason::none;
        if (reason == ExitReason::playAgain)
            SHELL_run<MatchStart>();
    }
    const double seconds = double(s_pace.duration) * 1e-9;
    PRINT_message("BE_run - %d steps in %.2f s, %.2f a second, longest frame %.1f ms\n", s_pace.steps,
                  seconds, seconds > 0 ? s_pace.steps / seconds : 0, double(s_pace.longestFrame) * 1e-6);
}

void BE_leave()
{
    SHELL_run<MatchEnd>();
}
