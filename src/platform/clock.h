// The machine's clock. Game code counts frames and ticks; only the floors that pace them look here.
#pragma once

#include <cstdint>

// Since some fixed moment; never goes back.
std::uint64_t PLATFORM_nanoseconds();
void PLATFORM_sleepUntil(std::uint64_t nanoseconds);

// For tools that run the game as fast as the machine can. To be called before the game starts: the clock then
// moves only when somebody sleeps until a moment, which comes at once, or passes time here.
void PLATFORM_simulateClock();
void PLATFORM_passTime(std::uint64_t nanoseconds);

// Processor time that the calling thread has used.
std::uint64_t PLATFORM_threadNanoseconds();

struct LocalTime
{
    int second, minute, hour, day, month, year; // month 1..12, year in full
};
LocalTime PLATFORM_localTime();
