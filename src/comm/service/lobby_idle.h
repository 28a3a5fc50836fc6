// What the game's network core asks of the lobby's client library: a list of functions that it calls while it
// waits, and the state of the network.
#pragma once

#include "comm/net/worker.h"
#include "comm/service/tag_message.h"

using LobbyIdleCallback = void (*)(void* context, NetTick now);

// Return the number of functions on the list, or -1 if there is no more room for one, or none to remove. Main
// thread only.
int LobbyIdleAdd(LobbyIdleCallback callback, void* context);
int LobbyIdleRemove(LobbyIdleCallback callback, void* context);
void LobbyIdleRun(NetTick now);

// "addr" is this machine's address, and "plug" is 1 while it has one, else 0; "conn", "onln" and "open" are
// 0, and everything else is -1.
std::int32_t LobbyNetStatus(TagCode selector);
