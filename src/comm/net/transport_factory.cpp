#include "comm/net/transport_factory.h"

#include "comm/net/address.h"
#include "comm/net/modem_transport.h"
#include "comm/net/srp_transport.h"
#include "comm/net/tcp_transport.h"
#include "comm/net/udp_transport.h"

namespace
{

constexpr std::string_view kSearchName = "ZeZeza", kSearchText = "TCP:~1:1024\tUDP:~1:1024";

struct TransportKind
{
    TransportChoice choice;
    std::unique_ptr<Transport> (*create)(int largestPacket, int receiveSlots, int sendSlots);
};
constexpr TransportKind kTransports[] = {{kUseUdp, TransportCreateUdp2},
                                         {kUseSrp, TransportCreateUdp},
                                         {kUseTcp, TransportCreateTcp},
                                         {kUseModem, TransportCreateModem}};

} // namespace

bool ZeZeza::connect(Role role, std::string_view address, unsigned transports)
{
    stopSearching();
    m_transports = transports;
    m_address = address;
    m_candidates = {};
    if (role != Role::find)
    {
        startCandidates(role == Role::connect, address);
        return true;
    }
    m_search = LanNameService::share();
    if (m_search && m_search->registerName(kSearchName, address, kSearchText) != LanNameService::done)
        m_search = nullptr;
    return m_search != nullptr;
}

void ZeZeza::startCandidates(bool connecting, std::string_view address)
{
    constexpr int kLargestPacket = 254, kSlots = 32;
    constexpr NetTick kTcpGrace = 5000; // a datagram transport serves a match better
    for (std::size_t i = 0; i < std::size(kTransports); ++i)
    {
        const auto [choice, create] = kTransports[i];
        if (!(m_transports & choice))
            continue;
        auto transport = create(kLargestPacket, kSlots, kSlots);
        if (!transport)
            continue; // the machine has no such line
        connecting ? transport->connect(address) : transport->listen(address);
        const bool raced = choice == kUseTcp && m_transports & (kUseUdp | kUseSrp);
        m_candidates[i] = {std::move(transport), raced ? kTcpGrace : 0, {}};
    }
}

std::unique_ptr<Transport> ZeZeza::complete()
{
    const auto started = [](const Candidate& one) { return one.transport != nullptr; };
    if (m_search && std::ranges::none_of(m_candidates, started))
        if (const auto other = m_search->find(kSearchName, m_address))
            startCandidates(!other->higher,
                            other->higher ? m_address : NetAddrText(other->address) + m_address);

    const NetTick now = NetNow();
    for (Candidate& one : m_candidates)
    {
        if (!one.transport || one.transport->state() != TransportState::connected)
        {
            one.connectedSince = {};
            continue;
        }
        if (!one.connectedSince)
            one.connectedSince = now;
        if (now - *one.connectedSince < one.grace)
            continue;
        std::unique_ptr<Transport> winner = std::move(one.transport);
        m_candidates = {};
        withdraw();
        return winner;
    }
    return nullptr;
}

bool ZeZeza::isClosed() const
{
    const auto isTried = [](const Candidate& one) { return one.transport != nullptr; };
    const auto isOpen = [](const Candidate& one)
    {
        const TransportState state = one.transport ? one.transport->state() : TransportState::idle;
        return state == TransportState::connecting || state == TransportState::connected;
    };
    return std::ranges::any_of(m_candidates, isTried) && std::ranges::none_of(m_candidates, isOpen);
}

// Others may hold the name service, so it can't be left to end with this object.
void ZeZeza::stopSearching()
{
    if (m_search)
        m_search->unregister(kSearchName, m_address);
    m_search = nullptr;
}

void ZeZeza::withdraw()
{
    stopSearching();
    if (m_directory)
        m_directory->unregister(m_ownName, m_machineName);
    m_directory = nullptr;
}

LanNameService::Result ZeZeza::advertise(std::string_view ownName, std::string_view machineName)
{
    constexpr std::string_view kUnnamedMachine = "00-00-00-00-00-00";
    m_ownName = ownName;
    m_machineName = machineName.empty() ? kUnnamedMachine : machineName;
    if (!m_directory)
        m_directory = LanNameService::share();
    return m_directory ? m_directory->registerName(m_ownName, m_machineName, kSearchText)
                       : LanNameService::unavailable;
}

std::uint32_t ZeZeza::query(std::string_view name, std::string_view machineName)
{
    if (!m_directory)
        return 0;
    const auto found = m_directory->find(name.empty() ? m_ownName : name, machineName);
    return found ? found->address : 0;
}
