// Finds out under which address another player can be reached. Most players sit behind a router, which gives
// their packets another address and lets in only what they have asked for. Both players of a match therefore
// ask the address service with the same key. It lets each send a few datagrams from the game's port, sees
// what his router makes of them, and tells the other one.
//
// AddressSession is what the game uses. Main thread only.
#pragma once

#include "comm/service/http_client.h"

#include <memory>
#include <optional>

// The client of the service.
class PeerAddr
{
public:
    enum class State
    {
        asking = 1,
        found,
        failed
    };

    // The service is named by its dotted address. The session is the name under which both players ask.
    PeerAddr(std::string service, std::uint16_t servicePort);
    void start(std::uint16_t gamePort, std::string_view session);
    void update();

    State state() const { return m_state; }
    SocketAddress peer() const { return m_peer; } // once found

private:
    void ask();
    void take(std::string_view answer);
    bool sendProbes(std::string_view answer);

    std::string m_service, m_session, m_answer;
    std::uint16_t m_servicePort, m_gamePort = 0, m_nextPort;
    std::uint32_t m_localHost = 0;
    int m_probeRounds = 0;
    HttpClient m_client;
    State m_state = State::asking;
    SocketAddress m_peer;
};

// Looks for the opponent of an arranged match for a minute at most.
class AddressSession
{
public:
    enum class State
    {
        pending,
        found,
        failed // or too late: the caller tries the address that he knows himself
    };

    // The key is LobbyMatch::authority, which both players have. The game's port must be free meanwhile. The
    // service is the one that the setting COMM_KORVAL_SERVER names, or else the lobby itself.
    AddressSession(SocketAddress lobby, std::string_view key, std::uint16_t gamePort);

    State poll();
    SocketAddress peer() const { return m_client ? m_client->peer() : SocketAddress(); } // once found

private:
    std::string m_session;
    std::uint16_t m_gamePort, m_servicePort;
    NetHostLookup m_lookup;
    std::optional<PeerAddr> m_client;
    NetTick m_deadline;
};
