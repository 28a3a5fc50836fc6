#include "comm/net/worker.h"

#include "platform/clock.h"
#include "system/print.h"

#include <system_error>

namespace
{

struct IdleCallback
{
    NetIdleCallback callback; // null after its removal; the next pass then removes the entry
    void* context;
};

NetLock s_idleLock; // held while the callbacks run
std::array<IdleCallback, kMostIdleCallbacks> s_idle;
int s_idleCount;

std::jthread s_worker;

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

void work(std::stop_token stop)
{
    constexpr std::chrono::milliseconds kPause(50);
    std::mutex lock;
    std::condition_variable_any stopped;
    while (!stop.stop_requested())
    {
        callIdleCallbacks();
        std::unique_lock guard(lock);
        stopped.wait_for(guard, stop, kPause, [] { return false; });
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
    int place = 0;
    while (place < s_idleCount && s_idle[place].callback)
        ++place;
    if (!callback || !context || place == kMostIdleCallbacks)
        return 0;
    s_idle[place] = {callback, context};
    s_idleCount = std::max(s_idleCount, place + 1);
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
    try
    {
        s_worker = std::jthread(work);
    }
    catch (const std::system_error& error)
    {
        PRINT_channelmessage(PrintChannel::connection, "NetWorkerStart - %s\n", error.what());
        return false;
    }
    return true;
}

void NetWorkerStop()
{
    s_worker = {};
}
