/*
 * Carries packets in UDP datagrams whose first byte holds the type and, for packets and receipts,
 * a number from 0 to 63. Reliable packets go one at a time: the oldest in m_outgoing is repeated
 * until its receipt comes, and only then does the next one leave. service() drives all of this,
 * first handing what has arrived to take() and then sending what is due.
 */
#include "comm/net/srp_transport.h"

namespace
{

enum SrpType : std::uint8_t
{
    kConnectRequest = 16,
    kListenerAnnounces = 17, // tells the connecting machine the listener's address
    kConnectAccepted = 18,
    kKeepAlive = 19,
    kGoodbye = 20,
    kUnreliablePacket = 64, // plus the packet's number, as the next two
    kReliablePacket = 128,
    kReceipt = 192,
};
constexpr int kNumbers = 64;

// After 63 comes 0 again. The -1 that stands for "none received yet" is followed by 0 too, the
// first number that open() gives out.
int numberAfter(int number)
{
    return (number + 1) % kNumbers;
}

} // namespace

std::unique_ptr<Transport> TransportCreateUdp(int largestPacket, int receiveSlots, int sendSlots)
{
    return std::make_unique<TransportSrp>(largestPacket, receiveSlots, sendSlots);
}

// Besides the packet, a datagram has one byte for its type. With packets of up to 100 bytes the
// longest valid one has 101, so one that fills all 102 bytes of the incoming buffer is too long,
// and service() drops it. An eighth of the receive slots is kept free for reliable packets.
TransportSrp::TransportSrp(int largestPacket, int receiveSlots, int sendSlots)
    : IpTransport(largestPacket, receiveSlots), m_outgoing(largestPacket, sendSlots),
      m_freeReserve(receiveSlots / 8),
      m_incomingDatagram(std::size_t(largestPacket) + 2), // to see longer ones
      m_outgoingDatagram(std::size_t(largestPacket) + 1)
{
}

TransportSrp::~TransportSrp()
{
    disconnect();
}

int TransportSrp::open(State state, const NetAddrParts& address)
{
    const auto [ownPort, peer] = endsOf(state, address);
    NetSockPointer sock = NetSockCreate(SocketKind::datagram);
    if (!sock)
        return kTransportNoDevice;
    if (sock->bind({0, ownPort}) < 0)
        return kTransportNotBound;

    // Nothing is changed before the socket is bound, so a failed attempt leaves the earlier state
    // as it was.
    m_state = state;
    m_sock = std::move(sock);
    m_peer = peer;
    m_received.clear();
    m_outgoing.clear();
    m_nextNumber = m_nextUnreliable = 0;
    m_lastReceived = m_lastUnreliableReceived = -1;
    m_sent = false;
    constexpr NetTick kLongAgo = 5000;
    m_lastSend = NetNow() - kLongAgo;
    serviceRegularly(*m_sock);
    return 0;
}

void TransportSrp::disconnect()
{
    const std::lock_guard guard(m_lock);
    if (m_state == State::connected)
        sendType(kGoodbye);
    m_sock.reset();
    m_state = State::idle;
}

void TransportSrp::queue(std::span<const std::byte> packet)
{
    m_outgoing.push(packet, NetNow(), std::uint32_t(m_nextNumber));
    m_nextNumber = numberAfter(m_nextNumber);
    service();
}

bool TransportSrp::sendUnreliably(std::span<const std::byte> packet)
{
    sendType(kUnreliablePacket + m_nextUnreliable, packet);
    m_nextUnreliable = numberAfter(m_nextUnreliable);
    return true;
}

void TransportSrp::service()
{
    if (m_state == State::idle || m_state == State::closed)
        return;
    constexpr int kMostDatagramsAtOnce = 100; // a flood of them must not hold up the game
    for (int i = 0; i < kMostDatagramsAtOnce && m_state != State::closed; ++i)
    {
        SocketAddress from;
        const int length = m_sock->receive(m_incomingDatagram, &from);
        if (length < 0)
            m_state = State::closed;
        if (length <= 0)
            break;
        const auto type = std::uint8_t(m_incomingDatagram[0]);
        // Two tests rather than an else, because takeStranger() may have made the sender the other
        // machine, and then take() must still handle this same datagram.
        if (from != m_peer)
            takeStranger(type, from);
        if (from == m_peer && length < int(m_incomingDatagram.size()))
            take(type, std::span(m_incomingDatagram).subspan(1, std::size_t(length - 1)));
    }
    sendWhatIsDue();
    callEventCallback();
}

// Somebody may become the other machine only while there is none.
void TransportSrp::takeStranger(std::uint8_t type, SocketAddress from)
{
    // A router between the machines may have changed the listener's port.
    if ((m_state == State::listening && type == kConnectRequest) ||
        (m_state == State::connecting && type == kListenerAnnounces && from.host == m_peer.host))
        m_peer = from;
}

void TransportSrp::take(std::uint8_t type, std::span<const std::byte> packet)
{
    const int number = type % kNumbers;
    switch (type / kNumbers * kNumbers)
    {
    case 0:
        if (type == kConnectRequest)
        {
            // The answer is sent even if the connection stands already, since a repeated request
            // suggests that the first answer was lost.
            if (m_state == State::listening)
                m_state = State::connected;
            sendType(kConnectAccepted);
        }
        else if (type == kConnectAccepted && m_state == State::connecting)
            m_state = State::connected;
        else if (type == kGoodbye && m_state == State::connected)
            m_state = State::closed;
        break;

    case kUnreliablePacket:
    {
        // Packets with one of the last eight numbers are repeats, or were overtaken by later ones.
        constexpr int kRecent = 8;
        // Counts backwards round the circle of 64. With 3 as the last number, 62 has the age 5 and
        // is dropped, while 4 has the age 63 and is taken as new.
        const int age = (m_lastUnreliableReceived - number + kNumbers) % kNumbers;
        if (m_state != State::connected || m_received.room() <= m_freeReserve ||
            (m_lastUnreliableReceived >= 0 && age < kRecent))
            break;
        m_lastUnreliableReceived = number;
        store(packet);
        break;
    }
    case kReliablePacket:
        if (m_state != State::connected)
            break;
        // Only the number after the last is taken. If the ring is full, m_lastReceived stays
        // behind and no receipt goes out, so the sender repeats the packet later.
        if (number == numberAfter(m_lastReceived) && !m_received.full())
        {
            m_lastReceived = number;
            store(packet);
        }
        // A repeat is acknowledged too, because its first acknowledgement may be lost.
        if (number == m_lastReceived)
            sendType(kReceipt + number);
        break;

    case kReceipt:
        // Only a receipt for the packet under way counts; a late one for an earlier packet has
        // another number. Clearing m_sent lets sendWhatIsDue() send the next packet at once.
        if (m_sent && !m_outgoing.empty() && number == int(m_outgoing[0].number))
        {
            m_outgoing.pop();
            m_sent = false;
        }
        break;
    }
}

void TransportSrp::store(std::span<const std::byte> packet)
{
    if (packet.empty())
        return;
    m_received.push(packet, NetNow());
    m_packetsArrived = true;
}

void TransportSrp::sendWhatIsDue()
{
    constexpr NetTick kResendInterval = 250, kKeepAliveInterval = 5000;
    const NetTick now = NetNow(), silence = now - m_lastSend;
    if (m_state == State::connected && !m_outgoing.empty())
    {
        // An unconfirmed packet waits 250 ms for its receipt before it goes again. m_sent is still
        // false at its first sending, so packetsRepeated counts only the later ones.
        if (m_sent && now - m_outgoing[0].tick < kResendInterval)
            return;
        m_counters.packetsRepeated += m_sent;
        m_sent = true;
        m_outgoing[0].tick = now;
        sendType(kReliablePacket + int(m_outgoing[0].number), m_outgoing.bytes(0));
    }
    else if (m_state == State::connected && silence >= kKeepAliveInterval)
        sendType(kKeepAlive);
    else if (m_state == State::connecting && silence >= kHandshakeInterval)
        sendType(kConnectRequest);
    else if (m_state == State::listening && m_peer.host && silence >= kHandshakeInterval)
        sendType(kListenerAnnounces);
}

// The packet must not be longer than largestPacket, for which the buffer was made. Whatever is
// sent sets m_lastSend and so puts off the next keep-alive.
void TransportSrp::sendType(int type, std::span<const std::byte> packet)
{
    m_outgoingDatagram[0] = std::byte(type);
    std::ranges::copy(packet, m_outgoingDatagram.begin() + 1);
    m_sock->sendTo(std::span<const std::byte>(m_outgoingDatagram).first(packet.size() + 1), m_peer);
    m_lastSend = NetNow();
    m_counters.bytesSent += std::uint32_t(packet.size()) + 1;
    ++m_counters.datagramsSent;
}
