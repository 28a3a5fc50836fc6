#include "platform/sockets.h"

#include <arpa/inet.h>
#include <cerrno>
#include <fcntl.h>
#include <ifaddrs.h>
#include <net/if.h>
#include <netdb.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

static sockaddr_in systemAddress(SocketAddress address)
{
    sockaddr_in result{};
    result.sin_family = AF_INET;
    result.sin_port = htons(address.port);
    result.sin_addr.s_addr = htonl(address.host);
    return result;
}

static SocketAddress ownAddress(const sockaddr_in& address)
{
    return {ntohl(address.sin_addr.s_addr), ntohs(address.sin_port)};
}

static int resultOf(int error)
{
    switch (error)
    {
    case EAGAIN:
    case EINPROGRESS:
        return kSocketNothing;
    case ENETUNREACH:
        return kSocketUnreachable;
    case ENOTCONN:
        return kSocketNotConnected;
    case ECONNREFUSED:
        return kSocketRefused;
    default:
        return kSocketFailed;
    }
}

static int setOption(int descriptor, int level, int option, int value)
{
    return setsockopt(descriptor, level, option, &value, sizeof value);
}

Socket::Socket(SocketKind kind) : m_kind(kind)
{
    const int type = kind == SocketKind::stream ? SOCK_STREAM : SOCK_DGRAM;
    m_descriptor =
        socket(AF_INET, type | SOCK_NONBLOCK | SOCK_CLOEXEC, kind == SocketKind::ping ? IPPROTO_ICMP : 0);
    if (kind == SocketKind::stream)
        setOption(m_descriptor, IPPROTO_TCP, TCP_NODELAY, 1); // sends small packets at once
    else
        setOption(m_descriptor, SOL_SOCKET, SO_BROADCAST, 1);
}

Socket::Socket(Socket&& other) noexcept
    : m_descriptor(std::exchange(other.m_descriptor, -1)), m_kind(other.m_kind),
      m_acceptedFrom(std::exchange(other.m_acceptedFrom, {}))
{
}

Socket& Socket::operator=(Socket&& other) noexcept
{
    std::swap(m_descriptor, other.m_descriptor);
    std::swap(m_kind, other.m_kind);
    std::swap(m_acceptedFrom, other.m_acceptedFrom);
    return *this;
}

Socket::~Socket()
{
    if (isOpen())
        close(m_descriptor);
}

int Socket::bind(SocketAddress address, PortUse use)
{
    // On a datagram socket this option would let another program take over the port.
    if (m_kind == SocketKind::stream || use == PortUse::shared)
        setOption(m_descriptor, SOL_SOCKET, SO_REUSEADDR, 1);
    const sockaddr_in to = systemAddress(address);
    return ::bind(m_descriptor, reinterpret_cast<const sockaddr*>(&to), sizeof to) == 0 ? 0 : resultOf(errno);
}

int Socket::connect(SocketAddress address)
{
    const sockaddr_in to = systemAddress(address);
    const int result = ::connect(m_descriptor, reinterpret_cast<const sockaddr*>(&to), sizeof to);
    return result == 0 ? 0 : resultOf(errno);
}

int Socket::listen(int backlog)
{
    return ::listen(m_descriptor, backlog) == 0 ? 0 : resultOf(errno);
}

int Socket::connectResult()
{
    pollfd wait{m_descriptor, POLLOUT, 0};
    if (poll(&wait, 1, 0) <= 0)
        return 0;
    int error = 0;
    socklen_t size = sizeof error;
    if (getsockopt(m_descriptor, SOL_SOCKET, SO_ERROR, &error, &size) != 0)
        return kSocketFailed;
    if (error)
        return resultOf(error);
    return peerAddress().host ? 1 : kSocketNotConnected;
}

Socket Socket::accept()
{
    sockaddr_in from{};
    socklen_t size = sizeof from;
    Socket accepted(
        accept4(m_descriptor, reinterpret_cast<sockaddr*>(&from), &size, SOCK_NONBLOCK | SOCK_CLOEXEC),
        m_kind);
    accepted.m_acceptedFrom = ownAddress(from);
    if (accepted.isOpen())
        setOption(accepted.m_descriptor, IPPROTO_TCP, TCP_NODELAY, 1);
    return accepted;
}

int Socket::send(std::span<const std::byte> data)
{
    const auto sent = ::send(m_descriptor, data.data(), data.size(), MSG_NOSIGNAL);
    return sent >= 0 ? int(sent) : resultOf(errno);
}

int Socket::sendTo(std::span<const std::byte> datagram, SocketAddress address)
{
    const sockaddr_in to = systemAddress(address);
    const auto sent = ::sendto(m_descriptor, datagram.data(), datagram.size(), MSG_NOSIGNAL,
                               reinterpret_cast<const sockaddr*>(&to), sizeof to);
    return sent >= 0 ? int(sent) : resultOf(errno);
}

int Socket::receive(std::span<std::byte> buffer, SocketAddress* from)
{
    if (buffer.empty())
        return kSocketNothing;
    constexpr int kMostEmptyDatagrams = 100; // in one call: a flood of them must not hold the caller up
    for (int i = 0; i < kMostEmptyDatagrams; ++i)
    {
        sockaddr_in sender{};
        socklen_t size = sizeof sender;
        const auto received = recvfrom(m_descriptor, buffer.data(), buffer.size(), 0,
                                       reinterpret_cast<sockaddr*>(&sender), &size);
        if (from)
            *from = ownAddress(sender);
        if (received > 0)
            return int(received);
        if (m_kind == SocketKind::stream)
            return received == 0 ? int(kSocketClosed) : resultOf(errno);
        // The error tells that an earlier datagram reached no receiver. Others may still arrive.
        if (received < 0 && errno != ECONNREFUSED && errno != ECONNRESET)
            return resultOf(errno);
    }
    return kSocketNothing;
}

int Socket::peek(std::span<std::byte> buffer) const
{
    const auto received = recv(m_descriptor, buffer.data(), buffer.size(), MSG_PEEK);
    return received > 0 ? int(received) : received == 0 ? int(kSocketClosed) : resultOf(errno);
}

SocketAddress Socket::localAddress() const
{
    sockaddr_in address{};
    socklen_t size = sizeof address;
    getsockname(m_descriptor, reinterpret_cast<sockaddr*>(&address), &size);
    return ownAddress(address);
}

SocketAddress Socket::peerAddress() const
{
    if (m_acceptedFrom.host)
        return m_acceptedFrom;
    sockaddr_in address{};
    socklen_t size = sizeof address;
    getpeername(m_descriptor, reinterpret_cast<sockaddr*>(&address), &size);
    return ownAddress(address);
}

void Socket::setSendBuffer(int bytes)
{
    setOption(m_descriptor, SOL_SOCKET, SO_SNDBUF, bytes);
}

bool PLATFORM_waitForSockets(std::span<SocketWait> waits, int milliseconds)
{
    thread_local std::vector<pollfd> polled;
    polled.clear();
    for (const SocketWait& wait : waits)
        polled.push_back({wait.descriptor, short(POLLIN | (wait.toSend ? POLLOUT : 0)), 0});
    const bool any = poll(polled.data(), polled.size(), milliseconds) > 0;
    for (std::size_t i = 0; i < waits.size(); ++i)
        waits[i].ready = any && polled[i].revents;
    return any;
}

std::vector<NetworkInterface> PLATFORM_networkInterfaces()
{
    std::vector<NetworkInterface> found;
    ifaddrs* list = nullptr;
    if (getifaddrs(&list) != 0)
        return found;
    for (const ifaddrs* one = list; one; one = one->ifa_next)
    {
        const bool loopback = one->ifa_flags & IFF_LOOPBACK;
        if (!one->ifa_addr || one->ifa_addr->sa_family != AF_INET || !one->ifa_netmask ||
            !(one->ifa_flags & IFF_UP) || !(loopback || one->ifa_flags & IFF_BROADCAST))
            continue;
        const std::uint32_t address = ownAddress(*reinterpret_cast<sockaddr_in*>(one->ifa_addr)).host;
        const std::uint32_t mask = ownAddress(*reinterpret_cast<sockaddr_in*>(one->ifa_netmask)).host;
        found.push_back({address, address | ~mask, loopback});
    }
    freeifaddrs(list);
    return found;
}

std::uint32_t PLATFORM_addressTowards(std::uint32_t host)
{
    Socket probe(SocketKind::datagram); // connecting it sends nothing
    constexpr std::uint16_t kAnyPort = 79;
    return probe.connect({host, kAnyPort}) == 0 ? probe.localAddress().host : 0;
}

std::uint32_t PLATFORM_findHost(const std::string& name)
{
    addrinfo wanted{};
    wanted.ai_family = AF_INET;
    addrinfo* found = nullptr;
    if (getaddrinfo(name.c_str(), nullptr, &wanted, &found) != 0)
        return 0;
    const std::uint32_t host = ownAddress(*reinterpret_cast<sockaddr_in*>(found->ai_addr)).host;
    freeaddrinfo(found);
    return host;
}
