/*
 * Remembers which thread initialised the static objects, so that sleeps on it go through the
 * platform's clock and those on other threads through the standard library.
 */
#include "system/threads.h"

#include "platform/clock.h"
#include "system/shutdown.h"

// Called while static objects are initialised, when only the main thread runs.
static std::thread::id mainThread()
{
    static const std::thread::id id = std::this_thread::get_id();
    return id;
}
// Without this variable, the first thread to call THREAD_ismain() would count as the main one.
[[maybe_unused]] static const std::thread::id s_firstThread = mainThread();

bool THREAD_ismain()
{
    return mainThread() == std::this_thread::get_id();
}

void THREAD_sleep(int milliseconds)
{
    if (milliseconds > 0 && THREAD_ismain())
        PLATFORM_sleepUntil(PLATFORM_nanoseconds() + std::uint64_t(milliseconds) * 1'000'000);
    else if (milliseconds > 0)
        std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
    else
        std::this_thread::yield();
    SHUTDOWN_check();
}
