/*
 * Runs both ends of TLS connections over loopback sockets in one thread, so each wait is a loop
 * that gives the ends their turns. connectedSockets makes the plain pair and connect brings a
 * TlsSocket on each side through the handshake. The tests then push bulk data, garbage and key
 * updates through such pairs, and check that an identity kept in a file gives the same key when
 * read again.
 */
#include "platform/tls.h"

#include "file/folder.h"

#include <gtest/gtest.h>
#include <openssl/ssl.h>

namespace
{

struct Ends
{
    TlsSocket client, service;
};

// Joins two sockets over the loopback interface.
std::pair<Socket, Socket> connectedSockets()
{
    Socket listener(SocketKind::stream), client(SocketKind::stream), accepted;
    listener.bind({kLoopbackHost, 0});
    listener.listen(1);
    client.connect(listener.localAddress());
    while (!accepted.isOpen())
        accepted = listener.accept();
    // A result of 0 means that the connection is still being made.
    while (client.connectResult() == 0)
        ;
    return {std::move(client), std::move(accepted)};
}

Ends connect(const TlsIdentity& identity)
{
    auto [client, accepted] = connectedSockets();
    Ends ends{TlsSocket(std::move(client)), TlsSocket(std::move(accepted), identity)};
    std::array<std::byte, 1> byte{};
    EXPECT_EQ(ends.client.send(byte), kSocketNotConnected); // nothing goes out before the key is known
    int clientDone = 0, serviceDone = 0;
    // Each end needs the other's messages, so neither can be finished first. An end that is done
    // is called again until the other is too, so handshake must keep returning its result.
    while (clientDone == 0 || serviceDone == 0)
    {
        clientDone = ends.client.handshake();
        serviceDone = ends.service.handshake();
    }
    EXPECT_EQ(clientDone, 1);
    EXPECT_EQ(serviceDone, 1);
    return ends;
}

TEST(Tls, carriesMoreThanTheSocketsHold)
{
    const TlsIdentity identity = TlsIdentity::temporary();
    Ends ends = connect(identity);
    EXPECT_EQ(ends.client.peerKey(), identity.key());
    EXPECT_EQ(identity.key().size(), 39u);
    EXPECT_NE(identity.key(), TlsIdentity::temporary().key());
    EXPECT_EQ(ends.service.peerKey(), "");

    std::vector<std::byte> sent(20'000'000), received;
    // The shifted term keeps the pattern from repeating every 256 bytes, so lost or swapped blocks
    // show: byte 44 is 44 ^ 1 = 45, but byte 300 is the low byte of 300 ^ 8, which is 36.
    for (std::size_t i = 0; i < sent.size(); ++i)
        sent[i] = std::byte(i * 7 >> 8 ^ i);
    std::array<std::byte, 50'000> buffer;
    bool waited = false;
    for (std::size_t at = 0; received.size() < sent.size();)
    {
        const int count = ends.service.send(std::span(sent).subspan(at));
        ASSERT_GE(count, 0);
        at += std::size_t(count);
        // Sending goes on until nothing more is taken, which fills the sockets and brings about
        // the wait checked below. Once everything is sent the span is empty, and the loop only
        // drains the client.
        if (count > 0)
            continue;
        waited = waited || ends.service.waitsToSend();
        while (const int got = ends.client.receive(buffer))
        {
            ASSERT_GT(got, 0);
            received.insert(received.end(), buffer.begin(), buffer.begin() + got);
        }
    }
    EXPECT_TRUE(waited);
    EXPECT_EQ(received, sent);
    // Replacing the service's socket ends the stream; the client must report that as closed, not
    // as failed.
    ends.service = TlsSocket();
    int result = 0;
    while (result == 0)
        result = ends.client.receive(buffer);
    EXPECT_EQ(result, kSocketClosed);
}

TEST(Tls, endsOnWhatIsNoHandshake)
{
    auto [client, accepted] = connectedSockets();
    TlsSocket service(std::move(accepted), TlsIdentity::temporary());
    constexpr std::string_view kRequest = "GET / HTTP/1.0\r\n\r\n";
    client.send(std::as_bytes(std::span(kRequest)));
    int result = 0;
    while (result == 0)
        result = service.handshake();
    EXPECT_EQ(result, kSocketFailed);
    // The failure is lasting: a further call must not start afresh.
    EXPECT_EQ(service.handshake(), kSocketFailed);
}

TEST(Tls, keepsTheServicesKeyInAPrivateFile)
{
    const TestFolder folder;
    const std::string file = folder.path("key.pem");
    EXPECT_FALSE(TlsIdentity::openOrMake(folder.path("missing/key.pem")));
    // Declarators are initialized from left to right, so the first call makes the file and the
    // second reads it.
    const auto made = TlsIdentity::openOrMake(file), read = TlsIdentity::openOrMake(file);
    ASSERT_TRUE(made && read);
    EXPECT_EQ(made->key(), read->key());
    // A handshake with the identity that was read shows that the file holds a usable private key,
    // not just the public one.
    EXPECT_EQ(connect(*read).client.peerKey(), made->key());
    EXPECT_EQ(std::filesystem::status(file).permissions(),
              std::filesystem::perms::owner_read | std::filesystem::perms::owner_write);
    // A damaged file is neither used nor replaced.
    std::filesystem::resize_file(file, 100);
    EXPECT_FALSE(TlsIdentity::openOrMake(file));
    EXPECT_EQ(std::filesystem::file_size(file), 100u);
}

// They would keep a service from everybody else for as long as they come.
TEST(Tls, endlessKeyUpdatesEndTheStream)
{
    auto [socket, accepted] = connectedSockets();
    TlsSocket service(std::move(accepted), TlsIdentity::temporary());
    // A bare OpenSSL client is needed because the test itself has to ask for key updates.
    const std::unique_ptr<SSL_CTX, decltype(&SSL_CTX_free)> context(SSL_CTX_new(TLS_client_method()),
                                                                    SSL_CTX_free);
    const std::unique_ptr<SSL, decltype(&SSL_free)> client(SSL_new(context.get()), SSL_free);
    SSL_set_fd(client.get(), socket.descriptor());
    // SSL_connect returns -1 while it waits for the service, so only 1 counts as done here.
    for (int clientDone = 0, serviceDone = 0; clientDone != 1 || serviceDone != 1;)
    {
        clientDone = SSL_connect(client.get());
        serviceDone = service.handshake();
        ASSERT_GE(serviceDone, 0);
    }
    std::array<std::byte, 10> buffer;
    // With the handshake over there is nothing to read; the failure further down therefore comes
    // from the updates.
    EXPECT_EQ(service.receive(buffer), kSocketNothing);
    for (int i = 0; i < 100; ++i)
    {
        // This only schedules the update; SSL_do_handshake sends it. A hundred of them are waiting
        // when the service next reads.
        SSL_key_update(client.get(), SSL_KEY_UPDATE_NOT_REQUESTED);
        ASSERT_EQ(SSL_do_handshake(client.get()), 1);
    }
    EXPECT_EQ(service.receive(buffer), kSocketFailed);
}

} // namespace
