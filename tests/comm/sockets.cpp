#include "comm/net/address.h"
#include "comm/net/md5.h"
#include "comm/net/sock.h"

#include <gtest/gtest.h>

namespace
{

std::span<const std::byte> bytesOf(std::string_view text)
{
    return std::as_bytes(std::span(text));
}

// Tries again until the call returns something other than 0, for two seconds at most.
template<class Call>
int waitFor(Call call)
{
    int result = 0;
    for (int i = 0; i < 2000 && (result = call()) == 0; ++i)
        THREAD_sleep(1);
    return result;
}

TEST(NetAddresses, ofTheServicesOwnNetworkAreReachedAsTheServiceIs)
{
    struct Case
    {
        const char *seen, *service, *reached;
    };
    for (const Case& one : {Case{"203.0.113.9", "203.0.113.5", "203.0.113.9"},
                            {"192.168.0.2", "203.0.113.5", "203.0.113.5"},
                            {"172.31.0.2", "203.0.113.5", "203.0.113.5"},
                            {"172.32.0.2", "203.0.113.5", "172.32.0.2"},
                            {"192.168.0.3", "192.168.0.2", "192.168.0.3"}, // at home there, too
                            {"127.0.0.1", "192.168.0.2", "192.168.0.2"},
                            {"0.0.0.0", "203.0.113.5", "0.0.0.0"}}) // unknown
        EXPECT_EQ(NetAddrText(NetAddrThrough(NetAddrFromText(one.seen), NetAddrFromText(one.service))),
                  one.reached)
            << one.seen;
}

TEST(NetAddresses, areReadFromTexts)
{
    struct Case
    {
        const char* text;
        NetAddrParts parts;
    };
    for (const Case& one : {Case{"1.2.3.4:80", {0x01020304, 80}},
                            {" 1.2.3.4:80:81", {0x01020304, 80, 81}},
                            {"1.2.3.4", {0x01020304}},
                            {":3658", {0, 3658}},
                            {"1.2.300.4", {0x01032C04}}, // carries
                            {"1.2.3.4:65536", {0x01020304}},
                            {"somewhere:80", {0, 80}},
                            {"", {}}})
    {
        const NetAddrParts parts = NetAddrParse(one.text);
        EXPECT_EQ(parts.host, one.parts.host) << one.text;
        EXPECT_EQ(parts.port, one.parts.port) << one.text;
        EXPECT_EQ(parts.secondPort, one.parts.secondPort) << one.text;
    }
    EXPECT_EQ(NetAddrText(0xC0A801FE), "192.168.1.254");
    EXPECT_EQ(NetAddrFromText("192.168.1.254"), 0xC0A801FE);
    for (const char* malformed : {"", "1.2.3", "1.2.3.4.", "1.2.3.256", "1..3.4", "1.2.3.4 ", "+1.2.3.4"})
        EXPECT_EQ(NetAddrFromText(malformed), 0u) << malformed;
}

TEST(NetAddresses, areLookedUpByName)
{
    using Status = NetHostLookup::Status;
    const auto lookUp = [](const std::string& name)
    {
        const NetHostLookup lookup(name);
        for (int i = 0; i < 10'000 && lookup.status() == Status::pending; ++i)
            THREAD_sleep(1);
        return std::pair(lookup.status(), lookup.status() == Status::done ? lookup.address() : 0);
    };
    EXPECT_EQ(lookUp("localhost"), std::pair(Status::done, kLoopbackHost));
    EXPECT_EQ(lookUp("10.0.0.300"), std::pair(Status::malformed, 0u));
    // A name that is too long must not be cut to a shorter one.
    EXPECT_EQ(lookUp(std::string(300, 'a')), std::pair(Status::notFound, 0u));
    NetHostLookup("localhost"); // released before its answer has come
}

TEST(Md5, givesThePublishedDigests)
{
    const auto digest = [](std::string_view text)
    {
        Md5 md5;
        MD5_init(md5);
        MD5_update(md5, bytesOf(text));
        return MD5_final(md5);
    };
    EXPECT_EQ(digest(""), "d41d8cd98f00b204e9800998ecf8427e");
    EXPECT_EQ(digest("message digest"), "f96b697d7cb7938d525a2f31aaf161d0");
    EXPECT_EQ(digest("12345678901234567890123456789012345678901234567890123456789012345678901234567890"),
              "57edf4a22be3c955ac49da2e2107b67a");
}

TEST(NetSock, carriesStreamsAndTellsHowTheyEnd)
{
    NetSockPointer listener = NetSockCreate(SocketKind::stream);
    ASSERT_EQ(listener->bind({kLoopbackHost, 0}), 0);
    ASSERT_EQ(listener->listen(5), 0);
    const SocketAddress address = listener->localAddress();

    NetSockPointer guest = NetSockCreate(SocketKind::stream), host;
    ASSERT_EQ(guest->connect(address), 0);
    ASSERT_EQ(waitFor([&] { return guest->connectResult(); }), 1);
    ASSERT_TRUE(waitFor([&] { return int((host = NetSockAccept(*listener)) != nullptr); }));
    EXPECT_EQ(NetSockAccept(*listener), nullptr);

    std::array<std::byte, 16> buffer;
    EXPECT_EQ(host->receive(buffer), kSocketNothing);
    EXPECT_EQ(guest->send(bytesOf("hello")), 5);
    EXPECT_EQ(waitFor([&] { return host->receive(buffer); }), 5);
    host.reset();
    EXPECT_EQ(waitFor([&] { return guest->receive(buffer); }), kSocketClosed);
    // What is sent now is answered by a reset, which is no silence.
    guest->send(bytesOf("hello"));
    EXPECT_EQ(waitFor([&] { return std::min(guest->send(bytesOf("hello")), 0); }), kSocketFailed);

    // The port can be listened on again at once, and nobody answers while that isn't so.
    listener = NetSockCreate(SocketKind::stream);
    ASSERT_EQ(listener->bind(address), 0);
    guest = NetSockCreate(SocketKind::stream);
    EXPECT_EQ(waitFor([&] { return guest->connect(address) + guest->connectResult(); }), kSocketRefused);
}

TEST(Socket, knowsWhoHasResetTheConnection)
{
    Socket listener(SocketKind::stream), guest(SocketKind::stream);
    ASSERT_EQ(listener.bind({kLoopbackHost, 0}), 0);
    ASSERT_EQ(listener.listen(5), 0);
    ASSERT_EQ(guest.connect(listener.localAddress()), 0);
    ASSERT_EQ(waitFor([&] { return guest.connectResult(); }), 1);
    const SocketAddress address = guest.localAddress();
    Socket host;
    ASSERT_TRUE(waitFor([&] { return int((host = listener.accept()).isOpen()); }));
    host.send(bytesOf("hello"));
    guest = Socket(); // closed with unread data, which resets the connection
    std::array<std::byte, 1> buffer;
    EXPECT_EQ(waitFor([&] { return host.receive(buffer); }), kSocketFailed);
    EXPECT_EQ(host.peerAddress(), address);
}

TEST(NetSock, keepsItsPortAndSkipsEmptyDatagrams)
{
    Socket sender(SocketKind::datagram), receiver(SocketKind::datagram);
    ASSERT_EQ(receiver.bind({kLoopbackHost, 0}), 0);
    EXPECT_LT(Socket(SocketKind::datagram).bind(receiver.localAddress(), PortUse::shared), 0);
    sender.sendTo({}, receiver.localAddress());
    EXPECT_EQ(sender.sendTo(bytesOf("hello"), receiver.localAddress()), 5);
    std::array<std::byte, 16> buffer;
    SocketAddress from;
    EXPECT_EQ(waitFor([&] { return receiver.receive(buffer, &from); }), 5);
    EXPECT_EQ(from, (SocketAddress{kLoopbackHost, sender.localAddress().port}));
}

TEST(NetSock, isServicedByTheWorker)
{
    ASSERT_TRUE(NET_startup());
    ASSERT_TRUE(NET_startup()); // changes nothing
    NetSockPointer once = NetSockCreate(SocketKind::datagram), often = NetSockCreate(SocketKind::datagram);
    std::atomic<int> calls = 0, closed = 0;
    NetSockSetCallback(*often, 10, [&] { ++calls; });
    NetSockSetCallback(*once, 10,
                       [&]
                       {
                           ++closed;
                           once.reset(); // from within its own callback
                       });
    EXPECT_TRUE(waitFor([&] { return calls >= 3; }));
    EXPECT_EQ(closed, 1);
    often.reset();
    const int callsBefore = calls;
    THREAD_sleep(120);
    EXPECT_EQ(calls, callsBefore);
    const NetSockPointer left = NetSockCreate(SocketKind::datagram);
    NET_shutdown();
    EXPECT_FALSE(left->isOpen());
}

} // namespace
