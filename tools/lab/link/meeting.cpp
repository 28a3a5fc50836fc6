// lab link --meet: one of two machines that know neither each other nor the routers between them. Both ask
// the lobby's address service, and then link up as for a match. tests/comm/routers.sh runs it behind real
// routers.

#include "comm/link_slots.h"
#include "comm/net/sock.h"
#include "comm/service/peer_address.h"
#include "lab/link/check.h"

#include <cstdio>

namespace
{

constexpr NetTick kLinkTime = 30'000;

SocketAddress findOpponent(SocketAddress lobby, const std::string& key)
{
    AddressSession session(lobby, key, SysComm::kPort);
    AddressSession::State state = AddressSession::State::pending;
    for (; state == AddressSession::State::pending; THREAD_sleep(5))
        state = session.poll();
    return state == AddressSession::State::found ? session.peer() : SocketAddress();
}

// Returns whether a packet has made its way in both directions.
bool exchangeGreetings(SocketAddress opponent, bool isHost)
{
    constexpr std::array kGreeting{std::byte('h'), std::byte('i')};
    Lock lock;
    bool wasGreeted = false;
    SysComm links(
        lock,
        {.received = [&](int, auto) { wasGreeted = true; }, .created = [](int) {}, .lost = [](int, bool) {}});
    links.setRemotePort(opponent.port);
    links.connect(isHost, NetAddrText(opponent.host));
    bool hasGreeted = false;
    for (const NetTick start = NetNow(); NetNow() - start < kLinkTime; THREAD_sleep(5))
    {
        links.completeLinks();
        hasGreeted = hasGreeted || links.send(0, kGreeting);
        links.receive();
        if (!hasGreeted || !wasGreeted)
            continue;
        THREAD_sleep(500); // the other one may still lack a packet
        return true;
    }
    return false;
}

} // namespace

bool Lab::meetOpponent(SocketAddress lobby, const std::string& key, bool isHost)
{
    NET_startup();
    const NetTick start = NetNow();
    const SocketAddress opponent = findOpponent(lobby, key);
    if (!opponent.host)
        return std::printf("The address service knows of no opponent.\n") < 0;
    std::printf("The opponent is at %s:%d.\n", NetAddrText(opponent.host).c_str(), opponent.port);
    if (!exchangeGreetings(opponent, isHost))
        return std::printf(
                   "The two machines can't reach each other. One of the players has to forward UDP port %d "
                   "in the router to the machine that plays.\n",
                   SysComm::kPort) < 0;
    std::printf("They met after %.1f s.\n", (NetNow() - start) / 1000.0);
    return true;
}
