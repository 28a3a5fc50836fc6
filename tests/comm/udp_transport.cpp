#include "comm/net/udp_transport.h"

#include "lab/link/machines.h"
#include "system/byte_order.h"

#include <gtest/gtest.h>

namespace
{

constexpr std::uint32_t kId = 0xCAFE;
enum Word : std::uint32_t
{
    request = 1,
    reply,
    disconnect,
    resend,
    firstPacket = 101,
    oneOlderPacket = 0x10000000
};

// The other machine, whose datagrams the test writes word by word.
class Peer
{
public:
    explicit Peer(std::uint16_t port) : m_to{kLoopbackHost, port}
    {
        m_socket.bind({kLoopbackHost, 0});
        m_socket.connect(m_to);
    }

    void send(std::uint32_t first, std::uint32_t second, std::string_view payload = {})
    {
        std::string datagram(8, '\0');
        BYTES_writeLittle<std::uint32_t>(reinterpret_cast<std::byte*>(datagram.data()), first);
        BYTES_writeLittle<std::uint32_t>(reinterpret_cast<std::byte*>(datagram.data() + 4), second);
        sendBytes(datagram + std::string(payload));
    }
    void sendBytes(std::string_view datagram) { m_socket.send(std::as_bytes(std::span(datagram))); }

    // Returns the words and payload of the next datagram, or zeros if none has come.
    struct Received
    {
        std::uint32_t first = 0, second = 0;
        std::string payload;
        bool operator==(const Received&) const = default;
    };
    Received receive()
    {
        std::array<std::byte, 600> buffer;
        const int length = m_socket.receive(buffer);
        if (length < 8)
            return {};
        return {BYTES_readLittle<std::uint32_t>(&buffer[0]), BYTES_readLittle<std::uint32_t>(&buffer[4]),
                std::string(reinterpret_cast<char*>(&buffer[8]), std::size_t(length - 8))};
    }

private:
    Socket m_socket{SocketKind::datagram};
    SocketAddress m_to;
};

using Received = Peer::Received;

std::string take(Transport& transport)
{
    std::string packet(300, '\0');
    const int length = transport.receive(std::as_writable_bytes(std::span(packet)), nullptr);
    packet.resize(std::size_t(std::max(length, 0)));
    return packet;
}

int put(Transport& transport, std::string_view packet)
{
    return transport.send(std::as_bytes(std::span(packet)));
}

struct UdpTransport : testing::Test
{
    const std::uint16_t port = Lab::freePort();
    TransportUdp host{254, 32, 32}, spare{254, 32, 32};
    Peer guest{port};

    void SetUp() override
    {
        for (TransportUdp* one : {&host, &spare})
            ASSERT_EQ(one->listen(":" + std::to_string(port)), 0);
        guest.send(request, kId);
        EXPECT_EQ(take(host), "");
        ASSERT_EQ(guest.receive(), (Received{reply, kId}));
        ASSERT_EQ(host.state(), TransportState::connected);
    }
};

TEST_F(UdpTransport, connectsEachGuestOnce)
{
    for (int i = 0; i < 3; ++i) // as if the replies were lost
    {
        guest.send(request, kId);
        take(host);
        EXPECT_EQ(guest.receive(), (Received{reply, kId}));
    }
    EXPECT_EQ(spare.state(), TransportState::connecting);

    guest.send(disconnect, kId + 1);
    take(host);
    EXPECT_EQ(host.state(), TransportState::connected);
    guest.send(request, kId + 1); // started anew
    take(host);
    EXPECT_EQ(host.state(), TransportState::idle);
    EXPECT_EQ(spare.state(), TransportState::connected);
    guest.receive();
    spare.disconnect();
    EXPECT_EQ(guest.receive(), (Received{disconnect, kId + 1}));
}

TEST_F(UdpTransport, bundlesWhatWaitsAndResendsWhatIsMissing)
{
    // Each packet leaves at once, with older ones behind it while the payload is small.
    EXPECT_EQ(put(host, "one"), 1);
    EXPECT_EQ(put(host, "two"), 2);
    EXPECT_EQ(put(host, std::string(80, 'x')), 3);
    EXPECT_EQ(guest.receive(), (Received{firstPacket, 100, "one"}));
    EXPECT_EQ(guest.receive(), (Received{oneOlderPacket + firstPacket + 1, 100, "twoone\3"}));
    EXPECT_EQ(guest.receive(), (Received{firstPacket + 2, 100, std::string(80, 'x')}));

    // All that was not acknowledged comes in one datagram, the newest packet first.
    guest.send(resend, firstPacket + 1);
    take(host);
    EXPECT_EQ(guest.receive(),
              (Received{oneOlderPacket + firstPacket + 2, 100, std::string(80, 'x') + "two\3"}));
    guest.send(resend, firstPacket + 50); // requests a packet that was never sent
    take(host);
    EXPECT_EQ(guest.receive(), Received());
    guest.send(firstPacket, firstPacket + 50);
    guest.send(firstPacket, firstPacket + 1);
    take(host);
    EXPECT_EQ(put(host, {}), 2); // one packet waits

    // Two full datagrams close the window; what was queued meanwhile then leaves together.
    guest.send(firstPacket, firstPacket + 2);
    take(host);
    for (int i = 0; i < 9; ++i)
        put(host, std::string(250, 'x'));
    for (int i = 0; i < 8; ++i)
        put(host, std::string(40, char('0' + i)));
    while (guest.receive().first)
    {
    }
    guest.send(firstPacket, firstPacket + 3 + 8);
    take(host);
    const Received bundle = guest.receive();
    EXPECT_EQ(bundle.first, 7 * oneOlderPacket + firstPacket + 3 + 16);
    EXPECT_EQ(bundle.payload.size(), 8 * 40 + 7u);
    EXPECT_EQ(bundle.payload.substr(0, 41), std::string(40, '7') + "6");
}

TEST_F(UdpTransport, takesPacketsInOrderAndOnlyWhole)
{
    guest.send(firstPacket + 1, 100, "two");
    EXPECT_EQ(take(host), "");
    EXPECT_EQ(guest.receive(), (Received{resend, firstPacket}));
    guest.send(2 * oneOlderPacket + firstPacket + 2, 100,
               "three"
               "two\3"
               "one\3");
    for (const char* packet : {"one", "two", "three", ""})
        EXPECT_EQ(take(host), packet);

    const std::uint32_t next = firstPacket + 3;
    guest.sendBytes("short");
    guest.send(next, 100, std::string(255, 'x'));       // longer than any packet
    guest.send(oneOlderPacket + next + 1, 100, "x\77"); // shorter than the packet in it
    guest.send(oneOlderPacket + next + 1, 100, "");
    guest.send(15 * oneOlderPacket + firstPacket, 100, "one"); // repeats packets before the first
    Peer(port).send(next, 100, "stranger");
    Peer(port).send(disconnect, kId);
    guest.send(next, 100, "four");
    EXPECT_EQ(take(host), "four");
    EXPECT_EQ(take(host), "");
    EXPECT_EQ(host.state(), TransportState::connected);
    EXPECT_EQ(put(host, std::string(255, 'x')), kTransportTooLong);
}

} // namespace
