#include "platform/clock.h"

#include <atomic>
#include <chrono>
#include <ctime>
#include <thread>

static std::atomic<std::uint64_t> s_simulated; // 0 while the clock is the machine's

static std::uint64_t read(clockid_t clock)
{
    timespec now;
    clock_gettime(clock, &now);
    return std::uint64_t(now.tv_sec) * 1'000'000'000 + std::uint64_t(now.tv_nsec);
}

std::uint64_t PLATFORM_nanoseconds()
{
    const std::uint64_t simulated = s_simulated.load(std::memory_order_relaxed);
    return simulated ? simulated : read(CLOCK_MONOTONIC);
}

void PLATFORM_sleepUntil(std::uint64_t nanoseconds)
{
    const std::uint64_t now = PLATFORM_nanoseconds();
    if (now >= nanoseconds)
        return;
    if (s_simulated)
    {
        s_simulated = nanoseconds;
        std::this_thread::yield(); // the caller may wait for another thread
    }
    else
        std::this_thread::sleep_for(std::chrono::nanoseconds(nanoseconds - now));
}

void PLATFORM_simulateClock()
{
    s_simulated = 1'000'000'000; // any start value will do, as long as it is the same in each run
}

void PLATFORM_passTime(std::uint64_t nanoseconds)
{
    s_simulated += nanoseconds;
}

std::uint64_t PLATFORM_threadNanoseconds()
{
    return read(CLOCK_THREAD_CPUTIME_ID);
}

LocalTime PLATFORM_localTime()
{
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    localtime_r(&now, &local);
    return {local.tm_sec, local.tm_min, local.tm_hour, local.tm_mday, local.tm_mon + 1, local.tm_year + 1900};
}
