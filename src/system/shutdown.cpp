#include "system/shutdown.h"

#include "system/print.h"
#include "system/threads.h"

#include <cstdlib>

#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/lsan_interface.h>
#endif

using Callback = void (*)();
static std::vector<Callback> s_callbacks;
static constexpr std::size_t kMostCallbacks = 64;

static bool s_running;
static std::atomic<bool> s_requested; // set by other threads
static std::atomic<int> s_code;
static constexpr auto kPatience = std::chrono::seconds(2);

int SHUTDOWN_add(Callback callback)
{
    auto place = std::ranges::find(s_callbacks, callback);
    if (place == s_callbacks.end())
    {
        if (s_callbacks.size() == kMostCallbacks)
            ERROR_report("SHUTDOWN_add - LIST FULL\n");
        place = s_callbacks.insert(place, callback);
    }
    return int(place - s_callbacks.begin());
}

void SHUTDOWN_remove(Callback callback)
{
    std::erase(s_callbacks, callback);
}

[[noreturn]] static void end()
{
    std::fflush(stdout);
#ifdef __SANITIZE_ADDRESS__
    if (s_code == 0)
        // Must be called here, because it would otherwise run in std::exit(), which isn't called.
        __lsan_do_leak_check();
#endif
    std::_Exit(s_code);
}

[[noreturn]] static void endAfterPatience()
{
    std::this_thread::sleep_for(kPatience);
    PRINT_message("SHUTDOWN_exit - the main thread does not answer\n");
    end();
}

void SHUTDOWN_exit(int code)
{
    int none = 0;
    s_code.compare_exchange_strong(none, code);
    if (!THREAD_ismain())
    {
        s_requested = true;
        endAfterPatience();
    }
    // After an error, a callback may block for ever: it may wait for a thread that needs a lock which the
    // failed code still holds.
    if (code != 0)
        std::thread(endAfterPatience).detach();
    s_running = true;
    while (!s_callbacks.empty())
    {
        const Callback callback = s_callbacks.back();
        s_callbacks.pop_back();
        callback();
    }
    end();
}

void SHUTDOWN_check()
{
    if (s_requested.load(std::memory_order_relaxed) && THREAD_ismain() && !s_running)
        SHUTDOWN_exit(s_code);
}
