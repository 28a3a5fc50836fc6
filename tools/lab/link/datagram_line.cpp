// lab link over UDP: datagrams go through two sockets of the process in between, one towards each machine.

#include "comm/net/srp_transport.h"
#include "comm/net/udp_transport.h"
#include "lab/link/delayed.h"
#include "lab/link/machines.h"

namespace
{

class DatagramLine final : public Lab::LinkLine
{
public:
    using Create = std::unique_ptr<Transport> (*)(int largestPacket, int receiveSlots, int sendSlots);

    DatagramLine(const Lab::LineFaults& faults, Create create)
        : m_faults(faults), m_create(create),
          m_underWay(faults), m_host{kLoopbackHost, Lab::freePort()}, m_guest{kLoopbackHost, Lab::freePort()}
    {
        for (Socket* socket : {&m_towardsHost, &m_towardsGuest, &m_stranger})
            socket->bind({kLoopbackHost, 0});
    }

    std::unique_ptr<Transport> createTransport(int) const override { return m_create(254, 32, 32); }
    std::string hostAddress() const override { return ":" + std::to_string(m_host.port); }
    std::string guestAddress() const override
    {
        return "127.0.0.1:" + std::to_string(m_guest.port) + ":" +
               std::to_string(m_towardsGuest.localAddress().port);
    }

    void carry(int milliseconds) override
    {
        const int wait = m_underWay.deliver(milliseconds,
                                            [this](Lab::Towards towards, auto datagram)
                                            {
                                                towards == Lab::Towards::host
                                                    ? m_towardsHost.sendTo(datagram, m_host)
                                                    : m_towardsGuest.sendTo(datagram, m_guest);
                                            });
        std::array waits{SocketWait{m_towardsHost.descriptor()}, SocketWait{m_towardsGuest.descriptor()}};
        if (!PLATFORM_waitForSockets(waits, wait))
            return;
        std::array<std::byte, 2048> buffer;
        SocketAddress from;
        while (const int length = std::max(m_towardsHost.receive(buffer), 0))
            add(Lab::Towards::guest, std::span(buffer).first(std::size_t(length)));
        while (const int length = std::max(m_towardsGuest.receive(buffer, &from), 0))
        {
            m_guest = from;
            add(Lab::Towards::host, std::span(buffer).first(std::size_t(length)));
        }
    }

private:
    void add(Lab::Towards towards, std::span<std::byte> datagram)
    {
        m_underWay.add(towards, datagram);
        if (!m_underWay.happens(m_faults.strange))
            return;
        // A stranger sends the same to the same machine, with some bytes changed, or noise of the same
        // length.
        const bool noise = m_underWay.happens(50);
        for (std::byte& byte : datagram)
            if (noise || m_underWay.happens(5))
                byte = std::byte(m_underWay.random()());
        m_stranger.sendTo(datagram, towards == Lab::Towards::host ? m_host : m_guest);
    }

    Lab::LineFaults m_faults;
    Create m_create;
    Lab::DelayedData m_underWay;
    SocketAddress m_host, m_guest;
    Socket m_towardsHost{SocketKind::datagram}, m_towardsGuest{SocketKind::datagram},
        m_stranger{SocketKind::datagram};
};

constexpr Lab::LineFaults kUsualFaults{.lost = 5, .doubled = 2, .overtaken = 5, .strange = 20};

const Lab::LinkLineKind kUdp("udp", kUsualFaults,
                             [](const Lab::LineFaults& faults)
                             { return std::make_unique<DatagramLine>(faults, TransportCreateUdp2); });
const Lab::LinkLineKind kSrp("srp", kUsualFaults,
                             [](const Lab::LineFaults& faults)
                             { return std::make_unique<DatagramLine>(faults, TransportCreateUdp); });

} // namespace
