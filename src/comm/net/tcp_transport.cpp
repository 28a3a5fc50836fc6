#include "comm/net/tcp_transport.h"

#include "system/byte_order.h"

static constexpr std::size_t kLengthBytes = 2;

std::unique_ptr<Transport> TransportCreateTcp(int largestPacket, int receiveSlots, int sendSlots)
{
    return std::make_unique<TransportTcp>(largestPacket, receiveSlots, sendSlots);
}

TransportTcp::TransportTcp(int largestPacket, int receiveSlots, int sendSlots)
    : IpTransport(largestPacket, receiveSlots), m_outgoing(largestPacket, sendSlots)
{
    m_incomingFrame.bytes.resize(kLengthBytes + std::size_t(largestPacket));
    m_outgoingFrame.bytes.resize(kLengthBytes + std::size_t(largestPacket));
}

TransportTcp::~TransportTcp()
{
    disconnect();
}

void TransportTcp::begin(State state, NetSockPointer sock)
{
    m_state = state;
    m_sock = std::move(sock);
    m_received.clear();
    m_outgoing.clear();
    m_incomingFrame.size = kLengthBytes;
    m_incomingFrame.done = m_outgoingFrame.size = m_outgoingFrame.done = 0;
    m_lastSend = NetNow();
    serviceRegularly(*m_sock);
}

int TransportTcp::open(State state, const NetAddrParts& address)
{
    m_address = {address.host, *address.port};
    if (state == State::connecting)
        return startConnecting();
    NetSockPointer sock = NetSockCreate(SocketKind::stream);
    if (!sock)
        return kTransportNoDevice;
    constexpr int kBacklog = 5;
    if (sock->bind(m_address) < 0 || sock->listen(kBacklog) < 0)
        return kTransportNotBound;
    begin(state, std::move(sock));
    return 0;
}

int TransportTcp::startConnecting()
{
    NetSockPointer sock = NetSockCreate(SocketKind::stream);
    if (!sock)
        return kTransportNoDevice;
    sock->connect(m_address);
    begin(State::connecting, std::move(sock));
    return 0;
}

void TransportTcp::disconnect()
{
    const std::lock_guard guard(m_lock);
    m_sock.reset();
    m_state = State::idle;
}

void TransportTcp::queue(std::span<const std::byte> packet)
{
    m_outgoing.push(packet, NetNow());
    service();
}

void TransportTcp::service()
{
    if (m_state == State::connecting)
    {
        const int result = m_sock->connectResult();
        if (result > 0)
            m_state = State::connected;
        else if (result < 0 && NetNow() - m_lastSend >= kHandshakeInterval)
            startConnecting(); // the other machine may not have listened yet
    }
    else if (m_state == State::listening)
        if (NetSockPointer accepted = NetSockAccept(*m_sock))
            begin(State::connected, std::move(accepted));
    if (m_state == State::connected)
    {
        constexpr int kMostReadsAtOnce = 1000; // a flood of empty frames must not hold up the game
        for (int i = 0; i < kMostReadsAtOnce && !m_received.full() && receiveSome(); ++i)
        {
        }
        sendFrames();
    }
    callEventCallback();
}

// Returns false when there is nothing more to read for now.
bool TransportTcp::receiveSome()
{
    Frame& frame = m_incomingFrame;
    const int received = m_sock->receive(std::span(frame.bytes).subspan(frame.done, frame.size - frame.done));
    if (received < 0)
        m_state = State::closed;
    if (received <= 0)
        return false;
    if (frame.done == 0)
        m_arrival = NetNow();
    frame.done += std::size_t(received);
    if (frame.done < frame.size)
        return true;

    if (frame.size == kLengthBytes)
    {
        const auto length = BYTES_readLittle<std::uint16_t>(frame.bytes.data());
        if (length > m_received.largestPacket())
        {
            m_state = State::closed;
            return false;
        }
        frame.size += length;
        if (length > 0)
            return true;
    }
    else
    {
        m_received.push(std::span(frame.bytes).subspan(kLengthBytes, frame.size - kLengthBytes), m_arrival);
        m_packetsArrived = true;
    }
    frame.size = kLengthBytes;
    frame.done = 0;
    return true;
}

void TransportTcp::sendFrames()
{
    constexpr NetTick kKeepAliveInterval = 50;
    Frame& frame = m_outgoingFrame;
    while (frame.done < frame.size || !m_outgoing.empty() || NetNow() - m_lastSend > kKeepAliveInterval)
    {
        if (frame.done == frame.size)
        {
            std::span<const std::byte> packet; // none: a sign of life
            if (!m_outgoing.empty())
                packet = m_outgoing.bytes(0);
            BYTES_writeLittle<std::uint16_t>(frame.bytes.data(), std::uint16_t(packet.size()));
            std::ranges::copy(packet, frame.bytes.begin() + kLengthBytes);
            frame.size = kLengthBytes + packet.size();
            frame.done = 0;
        }
        const int sent = m_sock->send(
            std::span<const std::byte>(frame.bytes).subspan(frame.done, frame.size - frame.done));
        if (sent <= 0) // a broken connection shows when it is read
            return;
        m_lastSend = NetNow();
        frame.done += std::size_t(sent);
        if (frame.done == frame.size && frame.size > kLengthBytes)
            m_outgoing.pop();
    }
}
