// The program's timer: 100 ticks a second since the start, and callbacks for each tick.
#pragma once

#include <cstdint>

std::uint32_t TIMER_getticks(); // works without TIMER_init(), too
constexpr int TIMER_getfrequency()
{
    return 100;
}
void TIMER_wait(int ticks); // runs the periodic tasks (periodic.h) while it waits

void TIMER_init(); // starts the timer thread, which is stopped by the shutdown callbacks
void TIMER_shutdown();

// Adds a function that the timer thread calls once for every tick; there is room for 8. It may only use
// atomics and locked lists. Adding a function again changes nothing. Returns false if all places are taken.
bool TIMER_addcallback(void (*callback)());
// When this returns, the callback isn't running and won't be called again. A callback may remove itself. The
// caller must not hold a lock that the callback takes.
void TIMER_removecallback(void (*callback)());
