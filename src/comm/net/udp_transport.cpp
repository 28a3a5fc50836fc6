#include "comm/net/udp_transport.h"

#include "system/byte_order.h"

#include <random>

namespace
{

// The first word of a datagram that carries no packet.
enum DatagramKind : std::uint32_t
{
    kRequest = 1, // with the connection's id, as are the next two
    kReply = 2,   // accepts the request
    kDisconnect = 3,
    kResend = 4,   // with the number of the packet that is missing
    kAnnounce = 5, // tells the connecting machine the listener's address
};

constexpr int kHeaderBytes = 8;
constexpr int kLargestDatagram = kHeaderBytes + TransportUdp::kLargestPayload;
constexpr int kNumberBits = 28; // above them stands how many older packets the datagram repeats
constexpr std::uint32_t kOneOlderPacket = 1u << kNumberBits;
constexpr int kMostPackets = 16; // in one datagram
constexpr std::uint32_t kLeastRedundancy = 2 * kOneOlderPacket, kMostRedundancy = 15 * kOneOlderPacket;

// So many datagrams are read in one go: a flood of them must not hold up the game.
constexpr int kMostDatagramsAtOnce = 100;

NetLock s_udpLock; // guards all transports of this kind
std::vector<TransportUdp*> s_transports;
NetTick s_lastService;
std::atomic<bool> s_turnMissed; // the worker found the lock taken

} // namespace

struct TransportUdp::Datagram
{
    const NetSock* sock;
    SocketAddress from;
    NetTick arrival;
    std::uint32_t first, second;
    std::span<const std::byte> payload;
};

std::unique_ptr<Transport> TransportCreateUdp2(int largestPacket, int receiveSlots, int sendSlots)
{
    return std::make_unique<TransportUdp>(largestPacket, receiveSlots, sendSlots);
}

TransportUdp::TransportUdp(int largestPacket, int receiveSlots, int sendSlots)
    : IpTransport(largestPacket, receiveSlots, &s_udpLock), m_outgoing(largestPacket, sendSlots)
{
    VORN_ASSERT(largestPacket <= kLargestPayload);
    const std::lock_guard guard(m_lock);
    s_transports.push_back(this);
}

TransportUdp::~TransportUdp()
{
    const std::lock_guard guard(m_lock);
    disconnect();
    std::erase(s_transports, this);
}

int TransportUdp::open(State state, const NetAddrParts& address)
{
    const auto [ownPort, peer] = endsOf(state, address);
    if (const int error = findSocket(state, ownPort))
        return error;
    m_state = state;
    m_peer = peer;
    m_sharedPort = address.secondPort ? ownPort : std::uint16_t(0);
    m_connectionId = state == State::connecting ? std::random_device()() | 1 : 0; // 0 stands for none
    m_received.clear();
    m_outgoing.clear();
    m_redundancyLimit = kLeastRedundancy;
    m_nextExpected = m_acknowledgedTo = SendWindow::kFirstNumber;
    m_bytesSinceAcknowledgement = 0;
    constexpr NetTick kLongAgo = 5000;
    m_lastSend = m_lastReceive = NetNow() - kLongAgo;
    return 0;
}

int TransportUdp::findSocket(State state, std::uint16_t port)
{
    if (state == State::listening && port != 0)
        for (const TransportUdp* other : s_transports)
            if (other->m_sock && other->m_sock->localAddress().port == port)
            {
                m_sock = other->m_sock;
                return 0;
            }
    std::shared_ptr<NetSock> sock = NetSockCreate(SocketKind::datagram);
    if (!sock)
        return kTransportNoDevice;
    // A listener answers whatever port the request comes from.
    if (sock->bind({0, port}) < 0 && (state == State::listening || sock->bind({}) < 0))
    {
        if (state == State::listening)
            m_state = State::unusable;
        return kTransportNotBound;
    }
    NetSockSetCallback(*sock, kServiceInterval, serviceInTurn);
    m_sock = std::move(sock);
    return 0;
}

void TransportUdp::disconnect()
{
    const std::lock_guard guard(m_lock);
    if (m_state == State::connected)
        sendWords(kDisconnect, m_connectionId);
    m_sock.reset();
    m_state = State::idle;
}

void TransportUdp::queue(std::span<const std::byte> packet)
{
    m_outgoing.push(packet, NetNow());
    constexpr int kFewWaiting = 16; // with more, it is better to wait and fill the datagrams
    if (m_outgoing.packets().count() < kFewWaiting)
        sendPackets();
    if (s_turnMissed.exchange(false))
        service();
}

void TransportUdp::service()
{
    for (int i = 0; i < kMostDatagramsAtOnce && pump() && m_received.empty(); ++i)
    {
    }
}

void TransportUdp::serviceInTurn()
{
    if (const std::unique_lock guard(s_udpLock, std::try_to_lock); guard)
        for (int i = 0; i < kMostDatagramsAtOnce && pump(); ++i)
        {
        }
    else
        s_turnMissed = true;
}

// Reads one datagram, if there is one, and sends what is due. Returns whether there was one.
bool TransportUdp::pump()
{
    std::array<std::byte, kLargestDatagram> buffer;
    Datagram datagram{};
    int length = 0;
    for (const TransportUdp* transport : s_transports)
        if (NetSock* sock = transport->m_sock.get(); sock && sock != datagram.sock) // neighbours may share it
        {
            datagram.sock = sock;
            length = sock->receive(buffer, &datagram.from);
            if (length > 0)
                break;
        }
    const NetTick now = NetNow();
    if (length <= 0 && std::exchange(s_lastService, now) == now)
        return false; // nothing can have become due
    if (length >= kHeaderBytes)
    {
        datagram.arrival = now;
        datagram.first = BYTES_readLittle<std::uint32_t>(&buffer[0]);
        datagram.second = BYTES_readLittle<std::uint32_t>(&buffer[4]);
        datagram.payload = std::span(buffer).subspan(kHeaderBytes, std::size_t(length - kHeaderBytes));
        handOver(datagram);
    }
    for (TransportUdp* transport : s_transports)
    {
        transport->sendWhatIsDue();
        transport->callEventCallback();
    }
    return length > 0;
}

void TransportUdp::handOver(const Datagram& datagram)
{
    const auto hears = [&](const TransportUdp* transport)
    { return transport->m_sock.get() == datagram.sock; };
    // First the connection to which the sender belongs: if the reply to his request was lost, the request
    // comes again and must not connect him a second time.
    for (TransportUdp* transport : s_transports)
        if (hears(transport) && transport->m_peer == datagram.from && transport->take(datagram))
            return;

    for (TransportUdp* transport : s_transports)
        if (!hears(transport) || !datagram.payload.empty())
            continue;
        else if (datagram.first == kRequest && datagram.second != 0 && transport->m_state == State::listening)
        {
            transport->m_peer = datagram.from;
            transport->m_connectionId = datagram.second;
            transport->m_state = State::connected;
            transport->m_lastReceive = datagram.arrival;
            transport->sendWords(kReply, datagram.second);
            return;
        }
        else if (datagram.first == kAnnounce && transport->m_state == State::connecting &&
                 transport->m_peer.host == datagram.from.host)
        {
            transport->m_peer = datagram.from; // a router between the machines has given it another port
            return;
        }
        else if (datagram.first == kReply && transport->m_state == State::connecting &&
                 datagram.second == transport->m_connectionId && transport->m_peer.host == datagram.from.host)
        {
            transport->m_peer = datagram.from; // the other machine was reached by its own port
            transport->take(datagram);
            return;
        }
}

// Takes a datagram from the other machine. Returns false if it doesn't belong to this connection.
bool TransportUdp::take(const Datagram& datagram)
{
    if (m_state != State::connecting && m_state != State::connected)
        return false;
    const bool connected = m_state == State::connected, ownId = datagram.second == m_connectionId;
    switch (datagram.first)
    {
    case kRequest:
        if (!ownId)
        {
            m_state = State::closed; // the other machine has started anew
            return false;
        }
        sendWords(kReply, m_connectionId);
        break;
    case kReply:
        if (!ownId)
            return true;
        m_state = State::connected;
        break;
    case kDisconnect:
        if (ownId && connected)
            m_state = State::closed;
        return true;
    case kResend:
        if (!connected)
            return true;
        m_outgoing.acknowledge(datagram.second - 1);
        if (datagram.second == m_outgoing.oldestNumber())
        {
            m_outgoing.resendAll();
            sendPackets();
        }
        break;
    default:
        if (!connected || datagram.first < SendWindow::kFirstNumber || !takePackets(datagram))
            return datagram.first != kAnnounce;
    }
    m_lastReceive = datagram.arrival;
    m_counters.bytesReceived += std::uint32_t(datagram.payload.size()) + kHeaderBytes;
    ++m_counters.datagramsReceived;
    return true;
}

// Returns false, and takes nothing, if the datagram is malformed.
bool TransportUdp::takePackets(const Datagram& datagram)
{
    const int older = int(datagram.first >> kNumberBits);
    const std::uint32_t newest = datagram.first % kOneOlderPacket;
    std::array<std::span<const std::byte>, kMostPackets> packets; // the oldest first
    std::span<const std::byte> rest = datagram.payload;
    for (int i = 0; i < older; ++i)
    {
        const std::size_t length = rest.empty() ? 0 : std::size_t(rest.back());
        if (length == 0 || length + 1 >= rest.size()) // the newest packet is still to come
            return false;
        rest = rest.first(rest.size() - 1);
        packets[i] = rest.last(length);
        rest = rest.first(rest.size() - length);
    }
    packets[older] = rest;
    if (newest < SendWindow::kFirstNumber + std::uint32_t(older) ||
        std::ranges::any_of(packets,
                            [&](const auto& one) { return int(one.size()) > m_received.largestPacket(); }))
        return false;

    m_outgoing.acknowledge(datagram.second);
    for (int i = 0; i <= older; ++i)
    {
        const std::uint32_t number = newest - std::uint32_t(older - i);
        if (number > m_nextExpected)
        {
            sendWords(kResend, m_nextExpected);
            break;
        }
        if (number < m_nextExpected || packets[i].empty()) // a repeat, or an acknowledgement alone
            continue;
        if (m_received.full())
            break;
        m_received.push(packets[i], datagram.arrival);
        m_packetsArrived = true;
        ++m_nextExpected;
        m_bytesSinceAcknowledgement += int(packets[i].size());
    }
    return true;
}

void TransportUdp::sendWhatIsDue()
{
    const NetTick now = NetNow(), silence = now - m_lastSend;
    if (m_state == State::connecting && silence >= kHandshakeInterval)
        knock(kRequest, m_connectionId);
    if (m_state == State::listening && m_peer.host && silence >= kHandshakeInterval)
        knock(kAnnounce, 0);
    if (m_state != State::connected)
        return;

    constexpr NetTick kPatience = 120'000, kRecently = 2000;
    if (now - m_lastReceive >= kPatience && silence <= kRecently)
    {
        sendWords(kDisconnect, m_connectionId);
        m_state = State::closed;
        return;
    }
    if (m_outgoing.unsent() > 0)
        sendPackets();
    else
        sendAcknowledgement(silence);
}

// Sends datagrams to the two ports that the other machine may use, to open this machine's router for it. Some
// routers give each connection an unpredictable port. Then the other machine can only be reached if its
// router forwards the port that both machines use.
void TransportUdp::knock(std::uint32_t first, std::uint32_t second)
{
    sendWords(first, second);
    if (m_sharedPort == 0 || m_sharedPort == m_peer.port)
        return;
    const std::uint16_t port = std::exchange(m_peer.port, m_sharedPort);
    sendWords(first, second);
    m_peer.port = port;
}

// If it is time for one.
void TransportUdp::sendAcknowledgement(NetTick silence)
{
    constexpr NetTick kDelay = 100, kKeepAlive = 2500;
    const bool owed = m_acknowledgedTo != m_nextExpected || m_outgoing.onTheWay() > 0;
    if (!(silence > kDelay && owed) && silence <= kKeepAlive &&
        m_bytesSinceAcknowledgement < SendWindow::kBytes)
        return;
    m_bytesSinceAcknowledgement = 0;
    m_outgoing.resend(1); // the newest packet goes again with the acknowledgement
    if (sendPackets())
        return;
    sendWords(m_outgoing.nextNumber(), m_nextExpected - 1);
    m_acknowledgedTo = m_nextExpected;
}

// Sends as many waiting packets as the window allows. Returns whether there was any.
bool TransportUdp::sendPackets()
{
    constexpr int kLeastWindow = 256;
    constexpr NetTick kWindowPatience = 250; // perhaps the acknowledgements were lost
    int window = SendWindow::kBytes - m_outgoing.bytesOnTheWay();
    if (window < kLeastWindow && NetNow() - m_lastSend > kWindowPatience)
        window = kLeastWindow;
    bool sent = false;
    for (; window > 0 && m_outgoing.unsent() > 0; sent = true)
        window -= sendBundle(window);
    return sent;
}

// Sends the next packets in one datagram. Returns the bytes of its payload.
int TransportUdp::sendBundle(int window)
{
    constexpr int kMostNewPackets = 8, kLongestOfMany = 250, kMostRepeatedBytes = 64;
    PacketRing& packets = m_outgoing.packets();
    const int first = m_outgoing.onTheWay();
    int end = first;
    for (int room = std::min(window, kLargestPayload);
         end < packets.count() && end - first < kMostNewPackets;)
    {
        const int length = int(packets[end].length);
        room -= length + 1;
        if (end > first && room <= 0)
            break;
        ++end;
        if (length > kLongestOfMany)
            break;
    }

    std::array<std::byte, kLargestDatagram> datagram;
    std::size_t size = kHeaderBytes;
    const auto append = [&](int index)
    {
        const std::span<const std::byte> packet = packets.bytes(index);
        std::ranges::copy(packet, datagram.begin() + size);
        size += packet.size();
    };
    append(end - 1);
    std::uint32_t word = packets[end - 1].number;
    int oldest = end - 1;
    const auto appendOlder = [&]
    {
        append(--oldest);
        datagram[size++] = std::byte(packets[oldest].length);
        word += kOneOlderPacket;
    };
    while (oldest > first)
        appendOlder();

    // Repeats small packets that may have been lost: more of them the longer acknowledgements fail to come.
    while (oldest > 0 && word <= m_redundancyLimit &&
           int(packets[oldest - 1].length + size) - kHeaderBytes <= kMostRepeatedBytes)
        appendOlder();
    if (oldest == 0)
        m_redundancyLimit = kLeastRedundancy;
    else
        m_redundancyLimit =
            m_redundancyLimit >= 8 * kOneOlderPacket ? kMostRedundancy : m_redundancyLimit * 2;

    BYTES_writeLittle<std::uint32_t>(&datagram[0], word);
    BYTES_writeLittle<std::uint32_t>(&datagram[4], m_nextExpected - 1);
    m_acknowledgedTo = m_nextExpected;
    m_counters.packetsRepeated += std::uint32_t(std::max(m_outgoing.everSent(), oldest) - oldest);
    m_outgoing.markSent(end - first);
    sendDatagram(std::span(datagram).first(size));
    return int(size) - kHeaderBytes;
}

void TransportUdp::sendWords(std::uint32_t first, std::uint32_t second)
{
    std::array<std::byte, kHeaderBytes> datagram;
    BYTES_writeLittle<std::uint32_t>(&datagram[0], first);
    BYTES_writeLittle<std::uint32_t>(&datagram[4], second);
    sendDatagram(datagram);
}

void TransportUdp::sendDatagram(std::span<const std::byte> datagram)
{
    m_sock->sendTo(datagram, m_peer); // what can't be sent counts as lost on the way
    m_lastSend = NetNow();
    m_counters.bytesSent += std::uint32_t(datagram.size());
    ++m_counters.datagramsSent;
}
