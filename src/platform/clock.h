// The machine's clock. Only the code that paces frames and ticks reads it: the rest of the game counts frames
// and ticks.
#pragma once

#include <cstdint>

// Returns the nanoseconds since some fixed moment. The value never decreases.
std::uint64_t PLATFORM_nanoseconds();
void PLATFORM_sleepUntil(std::uint64_t nanoseconds);

// Replaces the machine's clock with a simulated one, for tools that run the game as fast as the machine can.
// A call of PLATFORM_sleepUntil() then returns at once and moves the clock to that moment;
// PLATFORM_passTime() moves it, too, and nothing else does. To be called before the game starts.
void PLATFORM_simulateClock();
void PLATFORM_passTime(std::uint64_t nanoseconds);

// Returns the processor time that the calling thread has used.
std::uint64_t PLATFORM_threadNanoseconds();

struct LocalTime
{
    int second, minute, hour, day, month, year; // month 1..12, year in full
};
LocalTime PLATFORM_localTime();
