// Sleeping, and which thread is running. For threads, locks and events the program uses the standard library;
// a lock that nests is a std::recursive_mutex.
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

void THREAD_sleep(int milliseconds); // 0 only yields
bool THREAD_ismain();                // the thread that started the program
