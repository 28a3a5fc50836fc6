// What the transports over TCP and with acknowledged datagrams say on the wire, and the choice between
// transports.

#include "comm/net/srp_transport.h"
#include "comm/net/tcp_transport.h"
#include "comm/net/transport_factory.h"
#include "lab/link/machines.h"

#include <gtest/gtest.h>

namespace
{

using Bytes = std::vector<std::byte>;

Bytes bytesOf(std::string_view text)
{
    const auto bytes = std::as_bytes(std::span(text));
    return {bytes.begin(), bytes.end()};
}

Bytes datagram(int type, std::string_view packet = {})
{
    Bytes bytes = bytesOf(packet);
    bytes.insert(bytes.begin(), std::byte(type));
    return bytes;
}

std::string textOf(std::span<const std::byte> bytes)
{
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

// Everything that has arrived at the socket, for a stream, or the next datagram.
Bytes read(Socket& socket)
{
    std::array<std::byte, 600> buffer;
    const int length = std::max(socket.receive(buffer), 0);
    return {buffer.begin(), buffer.begin() + length};
}

std::string take(Transport& transport)
{
    std::array<std::byte, 300> buffer;
    const int length = std::max(transport.receive(buffer), 0);
    return textOf(std::span(buffer).first(std::size_t(length)));
}

template<class Condition>
bool waitFor(Condition condition)
{
    for (int i = 0; i < 5000; ++i)
    {
        if (condition())
            return true;
        THREAD_sleep(1);
    }
    return false;
}

struct SrpTransport : testing::Test
{
    const std::uint16_t port = Lab::freePort();
    const std::unique_ptr<Transport> host = TransportCreateUdp(254, 32, 32);
    Socket guest{SocketKind::datagram}, stranger{SocketKind::datagram};

    void SetUp() override
    {
        for (Socket* socket : {&guest, &stranger})
        {
            socket->bind({kLoopbackHost, 0});
            socket->connect({kLoopbackHost, port});
        }
        ASSERT_EQ(host->listen(":" + std::to_string(port)), 0);
        guest.send(datagram(16));
        take(*host);
        ASSERT_EQ(read(guest), datagram(18));
        ASSERT_EQ(host->state(), TransportState::connected);
    }
};

TEST_F(SrpTransport, sendsOnePacketAtATimeUntilItIsAcknowledged)
{
    host->send(bytesOf("one"));
    EXPECT_EQ(host->send(bytesOf("two")), 2);
    EXPECT_EQ(read(guest), datagram(128, "one"));
    EXPECT_EQ(read(guest), Bytes());
    stranger.send(datagram(192));
    guest.send(datagram(193)); // acknowledges a packet that was never sent
    take(*host);
    EXPECT_EQ(read(guest), Bytes());
    guest.send(datagram(192));
    take(*host);
    EXPECT_EQ(read(guest), datagram(129, "two"));
    THREAD_sleep(260);
    take(*host);
    EXPECT_EQ(read(guest), datagram(129, "two"));

    host->send(bytesOf("at once"), Delivery::unreliable);
    EXPECT_EQ(read(guest), datagram(64, "at once"));
    host->disconnect();
    EXPECT_EQ(read(guest), datagram(20));
}

TEST_F(SrpTransport, takesPacketsOnceInOrderAndFromTheGuestAlone)
{
    for (int i = 0; i < 130; ++i) // the numbers begin again after 63
    {
        guest.send(datagram(128 + (i + 1) % 64, "too early"));
        guest.send(datagram(128 + i % 64, std::to_string(i)));
        guest.send(datagram(128 + i % 64, std::to_string(i)));
        EXPECT_EQ(take(*host), std::to_string(i));
        EXPECT_EQ(take(*host), "");
        for (int repeat = 0; repeat < 2; ++repeat)
            EXPECT_EQ(read(guest), datagram(192 + i % 64));
    }
    guest.send(datagram(64 + 5, "new"));
    guest.send(datagram(64 + 5, "repeated"));
    guest.send(datagram(64 + 4, "overtaken"));
    guest.send(datagram(64 + 6, "newer"));
    EXPECT_EQ(take(*host), "new");
    EXPECT_EQ(take(*host), "newer");

    stranger.send(datagram(16));
    stranger.send(datagram(64 + 7, "strange"));
    stranger.send(datagram(20));
    guest.send({});
    guest.send(datagram(5));
    guest.send(Bytes(256, std::byte(64 + 7))); // longer than any packet
    EXPECT_EQ(take(*host), "");
    EXPECT_EQ(host->state(), TransportState::connected);
    guest.send(datagram(20));
    take(*host);
    EXPECT_EQ(host->state(), TransportState::idle);
}

TEST(TcpTransport, framesPacketsAndRefusesLongOnes)
{
    ASSERT_TRUE(NET_startup());
    const std::uint16_t port = Lab::freePort();
    const std::unique_ptr<Transport> host = TransportCreateTcp(254, 4, 4);
    for (int round = 0; round < 2; ++round) // the port can be used again at once
    {
        ASSERT_EQ(host->listen(":" + std::to_string(port)), 0);
        Socket guest(SocketKind::stream);
        guest.connect({kLoopbackHost, port});
        ASSERT_TRUE(waitFor([&] { return host->state() == TransportState::connected; }));
        ASSERT_TRUE(waitFor([&] { return read(guest) == Bytes(2); })); // a sign of life

        for (const char c : std::string_view("\3\0one\0\0\3\0two", 12))
            guest.send(Bytes{std::byte(c)});
        std::string packets;
        ASSERT_TRUE(waitFor([&] { return (packets += take(*host)).size() == 6; }));
        EXPECT_EQ(packets, "onetwo");
        EXPECT_EQ(host->send(Bytes(255)), kTransportTooLong);

        guest.send(Bytes{std::byte(255), std::byte(0)});
        EXPECT_TRUE(waitFor([&] { return host->state() == TransportState::idle; }));
        EXPECT_EQ(host->send(Bytes(1)), kTransportWrongState);
        host->disconnect();
    }
    NET_shutdown();
}

TEST(TcpTransport, isNotHeldUpByAFloodOfSignsOfLife)
{
    const std::uint16_t port = Lab::freePort();
    const std::unique_ptr<Transport> host = TransportCreateTcp(254, 4, 4);
    ASSERT_EQ(host->listen(":" + std::to_string(port)), 0);
    Socket guest(SocketKind::stream);
    guest.connect({kLoopbackHost, port});
    ASSERT_TRUE(waitFor([&] { return take(*host).empty() && host->state() == TransportState::connected; }));

    Bytes flood(10'000);
    flood.insert(flood.end(), {std::byte(1), std::byte(0), std::byte('x')});
    ASSERT_EQ(guest.send(flood), int(flood.size()));
    EXPECT_EQ(take(*host), "");
    EXPECT_TRUE(waitFor([&] { return take(*host) == "x"; }));
}

TEST(TransportFactory, takesTheFirstThatConnectsButPrefersDatagrams)
{
    ASSERT_TRUE(NET_startup());
    const std::string port = std::to_string(Lab::freePort());
    ZeZeza host, guest;
    guest.connect(ZeZeza::Role::connect, "127.0.0.1:" + port, kUseTcp | kUseUdp); // before the host listens
    THREAD_sleep(150);
    host.connect(ZeZeza::Role::listen, ":" + port, kUseTcp | kUseUdp);
    std::unique_ptr<Transport> hostEnd, guestEnd;
    EXPECT_TRUE(waitFor(
        [&]
        {
            hostEnd = hostEnd ? std::move(hostEnd) : host.complete();
            guestEnd = guestEnd ? std::move(guestEnd) : guest.complete();
            return hostEnd && guestEnd;
        }));
    ASSERT_TRUE(hostEnd && guestEnd);
    EXPECT_EQ(hostEnd->kind(), "UDP ");
    EXPECT_EQ(guestEnd->kind(), "UDP ");
    hostEnd.reset();
    guestEnd.reset();

    // TCP also gets through to a host who is late, but has to last a while if datagrams might still win.
    guest.connect(ZeZeza::Role::connect, "127.0.0.1:" + port, kUseTcp | kUseUdp);
    THREAD_sleep(150);
    host.connect(ZeZeza::Role::listen, ":" + port, kUseTcp);
    EXPECT_TRUE(waitFor([&] { return (hostEnd = host.complete()) != nullptr; }));
    THREAD_sleep(200);
    EXPECT_EQ(guest.complete(), nullptr);
    NET_shutdown();
}

} // namespace
