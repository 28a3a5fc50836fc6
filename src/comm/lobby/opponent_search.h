// The way to the opponent of a match that was arranged in the lobby, through the routers between the two
// players.
//
//     Comm::OpponentSearch search(lobby);
//     while (!search.poll())
//         … run the periodic tasks …
//     COMM_control(COMM_MSG_SETCREATOR, nullptr, lobby.Match().hosts);
//     FECOMM_connect();
//
// Both players must search: each waits a minute for the other. Main thread only.
#pragma once

#include "comm/service/peer_address.h"

namespace Comm
{

class CommLobby;

class OpponentSearch
{
public:
    explicit OpponentSearch(CommLobby& lobby); // for its Match()

    // Returns whether the search is over. Then the link knows where to connect.
    bool poll();

private:
    SocketAddress m_opponent; // as the lobby knows him, until something better is found
    std::optional<AddressSession> m_session;
};

} // namespace Comm
