#include "platform/clock.h"

#include <ctime>

static std::uint64_t read(clockid_t clock)
{
    timespec now;
    clock_gettime(clock, &now);
    return std::uint64_t(now.tv_sec) * 1'000'000'000 + std::uint64_t(now.tv_nsec);
}

std::uint64_t PLATFORM_nanoseconds()
{
    return read(CLOCK_MONOTONIC);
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
