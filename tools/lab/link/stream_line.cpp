// lab link over TCP: the process in between takes the guest's connection, makes one to the host, and hands
// the bytes on in pieces of a few.

#include "comm/net/tcp_transport.h"
#include "lab/link/delayed.h"
#include "lab/link/machines.h"

namespace
{

// Stands between the machines with a listener for the guest and a connection to the host. What
// either sends is cut into small pieces, queued in m_underWay and passed on from there.
class StreamLine final : public Lab::LinkLine
{
public:
    explicit StreamLine(const Lab::LineFaults& faults) : m_underWay(faults)
    {
        // Port 0 lets the system choose one, which guestAddress then asks the listener for.
        m_listener.bind({kLoopbackHost, 0});
        m_listener.listen(1);
        m_host = {kLoopbackHost, Lab::freePort()};
    }

    std::unique_ptr<Transport> createTransport(int) const override { return TransportCreateTcp(254, 32, 32); }
    std::string hostAddress() const override { return ":" + std::to_string(m_host.port); }
    std::string guestAddress() const override
    {
        return "127.0.0.1:" + std::to_string(m_listener.localAddress().port);
    }

    void carry(int milliseconds) override
    {
        // Pieces that are due go out first, and the result limits the wait, so that quiet sockets
        // don't hold up later ones.
        const int wait = m_underWay.deliver(
            milliseconds, [this](Lab::Towards towards, auto bytes)
            { (towards == Lab::Towards::host ? m_towardsHost : m_towardsGuest).send(bytes); });
        std::array waits{SocketWait{m_listener.descriptor()}, SocketWait{m_towardsHost.descriptor()},
                         SocketWait{m_towardsGuest.descriptor()}};
        if (!PLATFORM_waitForSockets(waits, wait))
            return;
        if (Socket guest = m_listener.accept(); guest.isOpen())
        {
            // The connection to the host is made only now, so the host sees no guest before there
            // is one. A later guest replaces both connections.
            m_towardsGuest = std::move(guest);
            m_towardsHost = Socket(SocketKind::stream);
            m_towardsHost.connect(m_host);
        }
        read(m_towardsHost, m_towardsGuest, Lab::Towards::guest);
        read(m_towardsGuest, m_towardsHost, Lab::Towards::host);
    }

private:
    void read(Socket& from, Socket& to, Lab::Towards towards)
    {
        constexpr std::size_t kMostInPiece = 9;
        std::array<std::byte, 4096> buffer;
        const int length = from.isOpen() ? from.receive(buffer) : 0;
        // With empty sockets in their places, later reads skip both ends through isOpen until a
        // new guest comes.
        if (length == kSocketClosed || length == kSocketFailed)
            for (Socket* end : {&from, &to}) // both machines learn of it
                *end = Socket();
        std::span<const std::byte> rest = std::span(buffer).first(std::size_t(std::max(length, 0)));
        while (!rest.empty())
        {
            // TCP keeps no packet boundaries, so a receiver must cope with cuts anywhere. Pieces
            // have 1 to 9 bytes; 20 bytes may travel as 9, 4 and 7.
            const std::size_t piece = std::min(1 + m_underWay.random()() % kMostInPiece, rest.size());
            m_underWay.addInOrder(towards, rest.first(piece));
            rest = rest.subspan(piece);
        }
    }

    Lab::DelayedData m_underWay;
    SocketAddress m_host;
    Socket m_listener{SocketKind::stream}, m_towardsHost, m_towardsGuest;
};

const Lab::LinkLineKind
    kTcp("tcp", {}, [](const Lab::LineFaults& faults) { return std::make_unique<StreamLine>(faults); });

} // namespace
