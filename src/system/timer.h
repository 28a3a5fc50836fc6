// The program's pulse: 100 ticks a second since the start, and functions that are called at each of them.
#pragma once

#include <cstdint>

std::uint32_t TIMER_getticks(); // right at any time, also without TIMER_init
constexpr int TIMER_getfrequency()
{
    return 100;
}
void TIMER_wait(int ticks); // runs the periodic tasks meanwhile

void TIMER_init(); // starts the thread that calls back; registers its end in the shutdown list
void TIMER_shutdown();

// Up to 8 functions called once for every tick on the timer thread; they may only touch atomics and locked
// lists. A function is on the list once, however often it is added. False when all places are taken.
bool TIMER_addcallback(void (*callback)());
// When it has returned, the callback is not running and will not run again. A callback may remove itself;
// nobody else may hold a lock here that the callback takes.
void TIMER_removecallback(void (*callback)());
