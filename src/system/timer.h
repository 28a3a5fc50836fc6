// The program's pulse: 100 ticks a second, counted by a thread of its own.
#pragma once

#include <cstdint>

void TIMER_init(); // starts the thread; registers its end in the shutdown list
void TIMER_shutdown();
std::uint32_t TIMER_getticks();
constexpr int TIMER_getfrequency()
{
    return 100;
}
void TIMER_wait(int ticks); // runs the periodic tasks meanwhile

// Up to 8 functions called every tick on the timer thread; they may only touch atomics and locked lists.
// When a removal has returned, the callback is not running and will not run again (a callback may remove
// itself). False when all places are taken.
bool TIMER_addcallback(void (*callback)());
void TIMER_removecallback(void (*callback)());
