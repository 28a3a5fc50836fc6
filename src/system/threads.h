// Threads that wait, and knowing which one is running. Locks, events and threads themselves are the standard
// ones: std::recursive_mutex stands for a lock that nests.
#pragma once

#include <mutex>
#include <thread>

using Lock = std::recursive_mutex;

inline void LOCK_enter(Lock& lock)
{
    lock.lock();
}
inline void LOCK_leave(Lock& lock)
{
    lock.unlock();
}

void THREAD_sleep(int milliseconds); // 0 yields
bool THREAD_ismain();                // the thread that started the program
