// The network's background thread. Every 50 ms it calls the functions on the idle list, which service
// sockets, transports and links while the game is busy elsewhere.
//
// The worker must never wait for the main thread: a function on the idle list only tries the lock of the
// object that it serves (std::try_to_lock) and leaves the work to the next turn if somebody else holds it.
// All other callers wait for the lock (std::lock_guard).
#pragma once

#include "system/threads.h"

#include <cstdint>

using NetLock = Lock; // the lock of one network object; the thread that holds it may take it again

// Milliseconds since some fixed moment. They wrap around, so only differences can be compared.
using NetTick = std::uint32_t;
NetTick NetNow();

using NetIdleCallback = void (*)(void* context);
constexpr int kMostIdleCallbacks = 32;
// Returns the number of callbacks on the list, or 0 if one of the arguments is null or the list is full.
int NetIdleAdd(NetIdleCallback callback, void* context);
// When it has returned, the callback is not running and will not run again, unless the callback itself
// called.
void NetIdleRemove(NetIdleCallback callback, void* context);
// Returns when no callback of the idle list is running.
void NetIdleSync();

bool NetWorkerStart(); // false if the thread can't be created; a second start changes nothing
void NetWorkerStop();  // returns when the thread has ended
