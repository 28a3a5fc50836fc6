/*
 * Owns the sockets and runs their callbacks from one idle function of the worker. s_sockLock is
 * held for the whole round, so NetSockClose() on another thread waits until no callback is
 * running. A socket closed during a round is only marked, and freed when the round is over.
 */
#include "comm/net/sock.h"

#include "system/shutdown.h"

namespace
{

// Must let the thread that holds it lock it again, since a callback may call NetSockClose().
NetLock s_sockLock; // guards the next two; held while the callbacks run
std::vector<std::unique_ptr<NetSock>> s_socks;
bool s_inCallback;
bool s_started; // main thread only

void freeReleasedSocks()
{
    std::erase_if(s_socks, [](const auto& sock) { return sock->released; });
}

void callSockCallbacks(void*)
{
    const std::lock_guard guard(s_sockLock);
    s_inCallback = true;
    for (std::size_t i = 0; i < s_socks.size(); ++i) // a callback may add sockets
    {
        // Stays valid if a callback adds a socket: the vector may move its pointers, but not the
        // sockets behind them.
        NetSock& sock = *s_socks[i];
        if (sock.released || !sock.callback || NetNow() - sock.lastRun < sock.interval)
            continue;
        sock.callback();
        sock.lastRun = NetNow();
    }
    s_inCallback = false;
    freeReleasedSocks();
}

NetSockPointer keep(Socket socket)
{
    if (!socket.isOpen())
        return nullptr;
    const std::lock_guard guard(s_sockLock);
    return NetSockPointer(s_socks.emplace_back(std::make_unique<NetSock>(std::move(socket))).get());
}

} // namespace

bool NET_startup()
{
    if (s_started)
        return true;
    s_started = NetWorkerStart() && NetIdleAdd(callSockCallbacks, &s_socks) > 0;
    SHUTDOWN_add(NET_shutdown);
    return s_started;
}

void NET_shutdown()
{
    SHUTDOWN_remove(NET_shutdown);
    NetIdleRemove(callSockCallbacks, &s_socks);
    NetWorkerStop();
    const std::lock_guard guard(s_sockLock);
    for (const auto& sock : s_socks)
        static_cast<Socket&>(*sock) = Socket();
    s_started = false;
}

NetSockPointer NetSockCreate(SocketKind kind)
{
    return keep(Socket(kind));
}

NetSockPointer NetSockAccept(NetSock& listener)
{
    return keep(listener.accept());
}

void NetSockClose(NetSock* sock)
{
    const std::lock_guard guard(s_sockLock);
    static_cast<Socket&>(*sock) = Socket();
    sock->released = true;
    // Freeing during a round could destroy the very function that is running and shift the list
    // under the loop.
    if (!s_inCallback)
        freeReleasedSocks();
}

void NetSockSetCallback(NetSock& sock, NetTick interval, std::function<void()> callback)
{
    const std::lock_guard guard(s_sockLock);
    sock.interval = interval;
    sock.callback = std::move(callback);
}
