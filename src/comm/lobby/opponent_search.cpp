#include "comm/lobby/opponent_search.h"

#include "comm/control.h"
#include "comm/front_end_link.h"
#include "comm/link_slots.h"
#include "comm/lobby/session.h"
#include "system/print.h"

namespace Comm
{

OpponentSearch::OpponentSearch(CommLobby& lobby)
    : m_opponent{lobby.FirewallLocate(lobby.Match().opponent()), SysComm::kPort}
{
    FECOMM_matchKey = lobby.Match().key;
    // If both games run on the same machine, no search is needed, and both would use the same port for it.
    const bool isHere = m_opponent.host && NetAddrLocalFor(m_opponent.host) == m_opponent.host;
    if (!isHere)
        m_session.emplace(lobby.ServerAddress(), lobby.Match().key, SysComm::kPort);
}

bool OpponentSearch::poll()
{
    const auto state = m_session ? m_session->poll() : AddressSession::State::failed;
    if (state == AddressSession::State::pending)
        return false;
    if (state == AddressSession::State::found)
        m_opponent = m_session->peer();
    m_session.reset(); // the match needs the port
    const std::string address = NetAddrText(m_opponent.host) + ':' + std::to_string(m_opponent.port);
    PRINT_message("OpponentSearch: the opponent is at %s\n", address.c_str());
    COMM_setRemoteAddress(address);
    return true;
}

} // namespace Comm
