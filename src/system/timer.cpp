#include "system/timer.h"

#include "platform/clock.h"
#include "system/periodic.h"
#include "system/shutdown.h"
#include "system/threads.h"

using Clock = std::chrono::steady_clock;
static constexpr std::chrono::nanoseconds kTick = std::chrono::milliseconds(1000 / TIMER_getfrequency());

static std::chrono::nanoseconds timeSinceStart()
{
    static const std::uint64_t start = PLATFORM_nanoseconds();
    return std::chrono::nanoseconds(PLATFORM_nanoseconds() - start);
}

using Callback = void (*)();
static std::mutex s_lock; // guards the next two variables; not held while a callback runs
static std::array<Callback, 8> s_callbacks;
static Callback s_running;
static std::condition_variable s_returned;

static thread_local bool t_isTimerThread;

static void runCallbacks()
{
    std::unique_lock lock(s_lock);
    for (const Callback& slot : s_callbacks)
    {
        if (!slot)
            continue;
        s_running = slot;
        lock.unlock();
        s_running();
        lock.lock();
        s_running = nullptr;
        s_returned.notify_all();
    }
}

// Calls the callbacks once for each tick of the clock. After a delay, the missed calls follow at once.
static void runTimer(std::stop_token stop)
{
    t_isTimerThread = true;
    for (auto next = Clock::now() + kTick - timeSinceStart() % kTick; !stop.stop_requested(); next += kTick)
    {
        std::this_thread::sleep_until(next);
        runCallbacks();
    }
}

static std::jthread s_thread;

void TIMER_init()
{
    if (s_thread.joinable())
        return;
    s_thread = std::jthread(runTimer);
    SHUTDOWN_add(TIMER_shutdown);
}

void TIMER_shutdown()
{
    SHUTDOWN_remove(TIMER_shutdown);
    s_thread = {};
}

std::uint32_t TIMER_getticks()
{
    return std::uint32_t(timeSinceStart() / kTick);
}

void TIMER_wait(int ticks)
{
    const std::uint32_t end = TIMER_getticks() + std::uint32_t(ticks);
    while (std::int32_t(TIMER_getticks() - end) < 0)
    {
        SYNCTASK_run();
        THREAD_sleep(1);
    }
}

bool TIMER_addcallback(Callback callback)
{
    const std::lock_guard lock(s_lock);
    auto slot = std::ranges::find(s_callbacks, callback);
    if (slot == s_callbacks.end())
        slot = std::ranges::find(s_callbacks, nullptr);
    if (slot == s_callbacks.end())
        return false;
    *slot = callback;
    return true;
}

void TIMER_removecallback(Callback callback)
{
    std::unique_lock lock(s_lock);
    std::ranges::replace(s_callbacks, callback, nullptr);
    // A callback that removes itself runs on the timer thread and must not wait for its own end.
    if (!t_isTimerThread)
        s_returned.wait(lock, [&] { return s_running != callback; });
}
