#include "system/threads.h"

#include "system/shutdown.h"

// Made while the program starts, when only the first thread runs.
static std::atomic<std::thread::id>& mainThread()
{
    static std::atomic<std::thread::id> id = std::this_thread::get_id();
    return id;
}
[[maybe_unused]] static const auto& s_firstThread = mainThread();

void THREAD_setmain()
{
    mainThread() = std::this_thread::get_id();
}

bool THREAD_ismain()
{
    return mainThread().load(std::memory_order_relaxed) == std::this_thread::get_id();
}

void THREAD_sleep(int milliseconds)
{
    if (milliseconds > 0)
        std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
    else
        std::this_thread::yield();
    SHUTDOWN_check();
}
