#include "comm/net/worker.h"

#include "platform/clock.h"
#include "system/print.h"

#include <system_error>

namespace
{

struct IdleCallback
{
    NetIdleCallback callback; // null after its removal, until the next pass closes the gap
    void* context;
};

NetLock s_idleLock; // held while the callbacks run
std::array<IdleCallback, kMostIdleCallbacks> s_idle;
int s_idleCount;

std::thread s_worker;
std::mutex s_workerLock; // guards s_running
std::condition_variable s_workerWakes;
bool s_running;

void callIdleCallbacks()
{
    const std::lock_guard guard(s_idleLock);
    for (int i = 0; i < s_idleCount;)
        if (const IdleCallback entry = s_idle[i]; entry.callback)
        {
            entry.callback(entry.context); // may add callbacks and remove them
            ++i;
        }
        else
            s_idle[i] = s_idle[--s_idleCount];
}

void work()
{
    constexpr std::chrono::milliseconds kPause(50);
    for (std::unique_lock guard(s_workerLock); s_running;)
    {
        guard.unlock();
        callIdleCallbacks();
        guard.lock();
        s_workerWakes.wait_for(guard, kPause, [] { return !s_running; });
    }
}

} // namespace

NetTick NetNow()
{
    return NetTick(PLATFORM_nanoseconds() / 1'000'000);
}

int NetIdleAdd(NetIdleCallback callback, void* context)
{
    const std::lock_guard guard(s_idleLock);
    if (!callback || !context || s_idleCount == kMostIdleCallbacks)
        return 0;
    s_idle[s_idleCount++] = {callback, context};
    return s_idleCount;
}

void NetIdleRemove(NetIdleCallback callback, void* context)
{
    const std::lock_guard guard(s_idleLock);
    for (IdleCallback& entry : std::span(s_idle).first(s_idleCount))
        if (entry.callback == callback && entry.context == context)
        {
            entry.callback = nullptr;
            return;
        }
}

void NetIdleSync()
{
    const std::lock_guard guard(s_idleLock);
}

bool NetWorkerStart()
{
    if (s_worker.joinable())
        return true;
    s_running = true;
    try
    {
        s_worker = std::thread(work);
    }
    catch (const std::system_error& error)
    {
        PRINT_channelmessage(PrintChannel::connection, "NetWorkerStart - %s\n", error.what());
        s_running = false;
        return false;
    }
    return true;
}

void NetWorkerStop()
{
    if (!s_worker.joinable())
        return;
    {
        const std::lock_guard guard(s_workerLock);
        s_running = false;
    }
    s_workerWakes.notify_all();
    s_worker.join();
}
