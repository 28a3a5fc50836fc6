// Encrypted streams: TLS 1.3 over a socket, for the online services and their clients.
//
// A service runs at somebody's home, without a domain name that an authority could confirm. It therefore
// signs its own certificate, whose names and dates mean nothing. A client knows a service by its key: it must
// compare TlsSocket::peerKey() with the key that answered the last time before it sends anything.
#pragma once

#include "platform/sockets.h"

#include <memory>
#include <optional>
#include <string>

// A service's private key and certificate. Copies share them.
class TlsIdentity
{
public:
    // Reads the identity from a file that only its owner may read. If there is no such file, a new identity
    // is made and written to it. Returns nothing, and logs the reason, if that fails or the file is damaged:
    // a new key would turn away every client that knows the old one.
    static std::optional<TlsIdentity> openOrMake(const std::string& file);
    // Makes an identity that is lost when the program ends.
    static TlsIdentity temporary();

    // Returns the fingerprint that clients get from TlsSocket::peerKey().
    std::string key() const;

private:
    friend class TlsSocket;
    struct Context;
    explicit TlsIdentity(std::shared_ptr<Context> context) : m_context(std::move(context)) {}

    std::shared_ptr<Context> m_context;
};

// One end of an encrypted stream. Both ends behave as a Socket does: nothing blocks, the operations return a
// number of bytes or a SocketResult.
class TlsSocket
{
public:
    TlsSocket();                                             // closed
    explicit TlsSocket(Socket connected);                    // a client's
    TlsSocket(Socket accepted, const TlsIdentity& identity); // a service's
    TlsSocket(TlsSocket&& other) noexcept;
    TlsSocket& operator=(TlsSocket&& other) noexcept;
    ~TlsSocket(); // ends the stream and closes the socket

    bool isOpen() const { return m_stream != nullptr; }

    // To be called repeatedly until it returns 1: then the other end's key is known and data may be sent.
    // Returns 0 while the handshake goes on, or an error. A client's socket must have been connected
    // (Socket::connectResult()).
    int handshake();

    // The fingerprint of the other end's key, as people compare it: "3f5a-91bc-...", eight groups of four
    // hexadecimal digits. Empty before the handshake, and on the service's side, since clients have no key.
    std::string peerKey() const;

    // Works as Socket::send(). If not all bytes were taken, the next call must begin with the first one that
    // wasn't.
    int send(std::span<const std::byte> data);
    // Works as Socket::receive(). Some data may wait inside this object after the socket itself is empty, so
    // before the caller waits for the socket, it must receive until kSocketNothing comes back.
    int receive(std::span<std::byte> buffer);

    // Returns whether the last call that returned 0 needs room to send; otherwise it needs data to arrive.
    bool waitsToSend() const;

    const Socket& socket() const; // for its descriptor and addresses; it may not send or receive by itself

private:
    struct Stream;
    std::unique_ptr<Stream> m_stream;
};
