// Sockets that the network's worker may service: the LAN name service, the transports and the clients of
// online services are built on them. What a socket can do stands in platform/sockets.h; here it gets a
// callback.
#pragma once

#include "comm/net/worker.h"
#include "platform/sockets.h"

#include <functional>
#include <memory>

// Starts the worker and its service of sockets; the program's end stops them. A second start changes nothing.
// Main thread only.
bool NET_startup();
void NET_shutdown(); // also closes all sockets; who owns them must still release them

struct NetSock : Socket
{
    explicit NetSock(Socket socket) : Socket(std::move(socket)) {}

    // Only for the functions below.
    std::function<void()> callback;
    NetTick interval = 0, lastRun = 0;
    bool released = false;
};

// Closes and frees the socket. When it has returned, the callback is not running and will not run again. A
// callback may close its own socket.
void NetSockClose(NetSock* sock);

struct NetSockCloser
{
    void operator()(NetSock* sock) const { NetSockClose(sock); }
};
using NetSockPointer = std::unique_ptr<NetSock, NetSockCloser>;

// Both return null if there is no socket to be had.
NetSockPointer NetSockCreate(SocketKind kind);
NetSockPointer NetSockAccept(NetSock& listener);

// The worker calls the function from now on, with at least so many milliseconds between two calls: it looks
// every 50 ms. The callback must not wait for another thread (worker.h says how).
void NetSockSetCallback(NetSock& sock, NetTick interval, std::function<void()> callback);
