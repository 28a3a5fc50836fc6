// Whose fault it is when a lobby doesn't answer, and how patient the lobby wants its clients to be.
#pragma once

#include "comm/lobby/results.h"

namespace Comm
{

class CommLobby;

// All times are in milliseconds.
struct ConnectionCheck
{
    static ConnectionCheck& get();

    int peerConnectTime = 2500; // until a link to the opponent must stand
    int longestWait = 5000;
    int longestWaitForOther = 60'000;
    int longestInactivity = 30'000;
    int longestHostLookup = 5000;
    int firstPingTime = 5000, secondPingDelay = 2000, secondPingTime = 5000;
    int resetDelay = 3000;

    // Takes the times from the lobby's text. Without one they stay as they are; the result tells why.
    NewsState readSettings(CommLobby& session);

    // Whether this machine has no network at all, so that a time-out is not the lobby's fault.
    static bool hasDeviceFault();
};

} // namespace Comm
