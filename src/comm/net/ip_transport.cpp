/*
 * Keeps what the IP transports have in common: the connection's state, the ring of arrived packets
 * and the event callback, while derived classes open the connection, queue and send. Their
 * service() reads from the network, and peek() and receive() take from m_received; it runs on the
 * worker and also when peek() finds the ring empty. All of this happens under m_lock, which
 * methods take again when they call each other, so it must be a lock that one thread can take
 * repeatedly.
 */
#include "comm/net/ip_transport.h"

IpTransport::IpTransport(int largestPacket, int receiveSlots, NetLock* sharedLock)
    : m_lock(sharedLock ? *sharedLock : m_ownLock), m_received(largestPacket, receiveSlots)
{
}

int IpTransport::resolve(std::string_view name, std::string& text, std::string_view)
{
    if (std::string_view("internet").starts_with(name))
        return 0;
    text = "*";
    std::uint32_t host = NetAddrFromText(name);
    if (std::string_view("localhost").starts_with(name))
    {
        host = NetAddrLocal();
        host = host ? host : kLoopbackHost;
    }
    if (!host)
        return 0;
    text = NetAddrText(host);
    return 1;
}

int IpTransport::listen(std::string_view address)
{
    return start(State::listening, address);
}

int IpTransport::connect(std::string_view address)
{
    return start(State::connecting, address);
}

int IpTransport::start(State state, std::string_view address)
{
    const NetAddrParts parts = NetAddrParse(address);
    if (!parts.port || (state == State::connecting && !parts.host))
        return kTransportBadAddress;
    const std::lock_guard guard(m_lock);
    return m_state == State::idle ? open(state, parts) : int(kTransportWrongState);
}

// With one port the two sides mirror each other: for port 5000 the listener uses 5000 and expects
// 5001, while the connecting side uses 5001 and sends to 5000. With 5000 and 6000 given, either
// side uses 5000 and sends to 6000.
IpTransport::Ends IpTransport::endsOf(State state, const NetAddrParts& address)
{
    const std::uint16_t port = *address.port, nextPort = std::uint16_t(port + 1);
    if (state == State::connecting)
        return {address.secondPort ? port : nextPort, {address.host, address.secondPort.value_or(port)}};
    if (!address.host)
        return {port, {}};
    return {port, {address.host, address.secondPort.value_or(nextPort)}};
}

TransportState IpTransport::state()
{
    const std::lock_guard guard(m_lock);
    switch (m_state)
    {
    // A connection that has been closed looks like one never opened, and a listener counts as
    // connecting.
    case State::idle:
    case State::closed:
        return TransportState::idle;
    case State::connecting:
    case State::listening:
        return TransportState::connecting;
    case State::connected:
        return TransportState::connected;
    case State::unusable:
        break;
    }
    return TransportState::failed;
}

int IpTransport::send(std::span<const std::byte> packet, Delivery delivery)
{
    const std::lock_guard guard(m_lock);
    if (m_state != State::connected)
        return kTransportWrongState;
    PacketRing& waiting = outgoing();
    // A question, not a packet; the one added keeps the answer positive when nothing waits, as 0
    // means full.
    if (packet.empty())
        return waiting.count() + 1;
    if (int(packet.size()) > waiting.largestPacket())
        return kTransportTooLong;
    if (delivery == Delivery::unreliable && sendUnreliably(packet))
        return 1;
    if (waiting.full())
        return 0;
    queue(packet);
    // The packet may have been sent already, with nothing left waiting, but 0 would tell the
    // caller to try again.
    return std::max(waiting.count(), 1);
}

int IpTransport::peek(std::span<std::byte> buffer, NetTick* arrival)
{
    const std::lock_guard guard(m_lock);
    if (m_received.empty())
        service();
    return m_received.empty() ? kTransportNothing : m_received.copyOldest(buffer, arrival);
}

int IpTransport::receive(std::span<std::byte> buffer, NetTick* arrival)
{
    const std::lock_guard guard(m_lock);
    const int length = peek(buffer, arrival);
    if (length >= 0)
        m_received.pop();
    return length;
}

void IpTransport::setEventCallback(EventCallback callback)
{
    const std::lock_guard guard(m_lock);
    m_eventCallback = std::move(callback);
    m_packetsArrived = true; // so that it is called soon, for those that arrived before
}

TransportCounters IpTransport::counters()
{
    const std::lock_guard guard(m_lock);
    return m_counters;
}

void IpTransport::serviceRegularly(NetSock& sock)
{
    NetSockSetCallback(sock, kServiceInterval,
                       [this]
                       {
                           if (const std::unique_lock guard(m_lock, std::try_to_lock); guard)
                               service();
                       });
}

void IpTransport::callEventCallback()
{
    const NetTick now = NetNow();
    constexpr NetTick kMostBetweenEvents = 250; // the callback's owner also works while nothing arrives
    // The callback may read from the transport, which can service it and come back here; the flag
    // ends that circle.
    if (!m_eventCallback || m_inEventCallback ||
        !(m_packetsArrived || now - m_lastEvent >= kMostBetweenEvents))
        return;
    // Cleared before the call, so that arrivals during it can set it again.
    m_packetsArrived = false;
    m_lastEvent = now;
    m_inEventCallback = true;
    m_eventCallback();
    m_inEventCallback = false;
}
