// The machine's network: sockets for IPv4 that never block, its addresses, and the look-up of host names.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

struct SocketAddress
{
    std::uint32_t host = 0; // 1.2.3.4 is 0x01020304; 0 is any address of this machine
    std::uint16_t port = 0; // 0 is any free port

    friend bool operator==(const SocketAddress&, const SocketAddress&) = default;
};

constexpr std::uint32_t kLoopbackHost = 0x7F000001; // 127.0.0.1: this machine

enum class SocketKind
{
    stream,   // TCP
    datagram, // UDP; may broadcast
    ping      // sends and receives ICMP messages without their IP header; few systems allow it to users
};

// What the operations return in place of a number of bytes.
enum SocketResult : int
{
    kSocketNothing = 0, // nothing has arrived, or nothing can be sent at present
    kSocketClosed = -1, // the other side has ended the connection
    kSocketNotConnected = -2,
    kSocketUnreachable = -5, // no network leads there
    kSocketRefused = -6,
    kSocketFailed = -7
};

enum class PortUse
{
    alone,
    // Several programs can bind the port, and each receives its broadcasts; other datagrams reach only one of
    // them.
    shared
};

class Socket
{
public:
    Socket() = default; // closed
    explicit Socket(SocketKind kind);
    Socket(Socket&& other) noexcept;
    Socket& operator=(Socket&& other) noexcept;
    ~Socket();

    bool isOpen() const { return m_descriptor >= 0; }
    int descriptor() const { return m_descriptor; } // -1 if closed

    // These return 0 or an error. A listening socket may take a port that has just been in use.
    int bind(SocketAddress address, PortUse use = PortUse::alone);
    int connect(SocketAddress address); // 0 also while the connection is being made
    int listen(int backlog);

    // Returns 1 once connected, 0 while the connection is being made, or the error that ended the attempt.
    int connectResult();

    // Returns a closed socket if nobody waits to be accepted.
    Socket accept();

    // These return the number of bytes or a SocketResult. receive() takes one datagram at a time, cut to the
    // buffer's size, and skips empty ones.
    int send(std::span<const std::byte> data);
    int sendTo(std::span<const std::byte> datagram, SocketAddress to);
    int receive(std::span<std::byte> buffer, SocketAddress* from = nullptr);
    // The same for a stream, but what it returns stays in the socket and will be received again.
    int peek(std::span<std::byte> buffer) const;

    // These return zeros if the socket has no such address.
    SocketAddress localAddress() const;
    SocketAddress peerAddress() const;

    // Limits how much unsent data the system buffers for a receiver that doesn't read, which otherwise can be
    // megabytes.
    void setSendBuffer(int bytes);

private:
    Socket(int descriptor, SocketKind kind) : m_descriptor(descriptor), m_kind(kind) {}

    int m_descriptor = -1;
    SocketKind m_kind = SocketKind::stream;
    // The peer's address, if accept() has made this socket. The system forgets it when the peer resets the
    // connection.
    SocketAddress m_acceptedFrom;
};

// One descriptor for PLATFORM_waitForSockets(): a socket's or a terminal's.
struct SocketWait
{
    int descriptor;
    bool toSend = false; // waits for room to send, too
    bool ready = false;  // set by the call
};
// Waits until one of them is ready, at most for this time, and returns whether any is. After an error a
// socket counts as ready.
bool PLATFORM_waitForSockets(std::span<SocketWait> waits, int milliseconds);

struct NetworkInterface
{
    std::uint32_t address;
    std::uint32_t broadcast; // 127.255.255.255 for the loopback interface
    bool loopback;
};
// Returns the interfaces that are up and can broadcast.
std::vector<NetworkInterface> PLATFORM_networkInterfaces();

// Returns the address from which this machine would send to the host, or 0 if no network leads there.
std::uint32_t PLATFORM_addressTowards(std::uint32_t host);

// Asks the system for the host's address, which may take many seconds. Returns 0 if the name is unknown.
std::uint32_t PLATFORM_findHost(const std::string& name);
