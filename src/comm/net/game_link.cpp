/*
 * Carries the packets of a match over a Transport, each with its kind in the last byte, and adds
 * timing blocks from which both ends work out the round trip. Arriving packets are read into the
 * ring m_received, where those for the game wait for receive(), while echoes, keepalives and
 * disconnects are dealt with on the way. The transport's event callback runs update(), which also
 * refreshes rates and lights and breaks a long silence. If it finds m_lock taken, it sets
 * m_updateMissed, and a later send() or receive() makes up for it.
 */
#include "comm/net/game_link.h"

#include "system/byte_order.h"

#include <cstdlib>

namespace
{

// On the wire stand the payload, perhaps a timing block, and the kind. The block holds big-endian words: the
// other machine's newest stamp plus the time since it arrived, this machine's own stamp, half its latency in
// 16 bits, and 16 zeros.
constexpr int kTimingBytes = 12;
// A flag within the kind byte, so kinds must stay below 64: data of kind 5 with a timing block
// goes out as 0x45.
constexpr std::uint8_t kWithTiming = 0x40;
constexpr int kMostWireBytes = LinkPacket::kMostBytes + kTimingBytes + 1;

constexpr NetTick kTimingInterval = 250, kKeepAliveInterval = 500;
constexpr int kBufferedPackets = 256; // several seconds of a match

void updateLight(LinkStatus::Light& light, NetTick now, NetTick lastTraffic)
{
    constexpr NetTick kBlink = 100, kRecent = 50;
    if (now - light.since > kBlink && (light.on || now - lastTraffic < kRecent))
        light = {!light.on, now};
}

} // namespace

NetGameLink::NetGameLink(std::unique_ptr<Transport> transport)
    : m_transport(std::move(transport)), m_received(LinkPacket::kMostBytes, kBufferedPackets)
{
    const NetTick now = NetNow();
    m_lastUpdate = m_lastTiming = m_peerStampArrival = m_historySlotStart = m_lastRates = now;
    m_status.clock = m_status.created = m_status.lastSend = m_status.lastReceive = now;
    m_history.slots.fill({200, 200, 200, 1});
    m_transport->setEventCallback(
        [this]
        {
            // May only try the lock: send() holds m_lock when it enters the transport, so waiting
            // here, with the transport's lock held, could leave two threads waiting for each
            // other.
            if (const std::unique_lock guard(m_lock, std::try_to_lock); guard)
                update();
            else
                m_updateMissed = true;
        });
}

NetGameLink::~NetGameLink()
{
    m_transport->setEventCallback(nullptr);
}

int NetGameLink::send(std::uint8_t kind, std::span<const std::byte> payload)
{
    const std::lock_guard guard(m_lock);
    int result = 1;
    if (kind == kLinkDisconnect)
        m_transport->disconnect();
    else
        result = sendPacket(kind, payload, false);
    if (m_updateMissed)
        update();
    return result;
}

int NetGameLink::sendPacket(std::uint8_t kind, std::span<const std::byte> payload, bool withTiming)
{
    VORN_ASSERT(kind < kWithTiming);
    if (payload.size() > LinkPacket::kMostBytes)
        return kTransportTooLong;
    const NetTick now = NetNow();
    std::array<std::byte, kMostWireBytes> packet;
    std::byte* end = std::ranges::copy(payload, packet.data()).out;
    withTiming = withTiming || now - m_lastTiming > kTimingInterval;
    if (withTiming)
    {
        // The time the stamp spent here is added, so that it drops out of the other machine's
        // subtraction. Its stamp 5000, held for 40 ms, goes back as 5040; arriving at 5100, it
        // gives a round trip of 60.
        BYTES_writeBig<std::uint32_t>(end, m_peerStamp + (now - m_peerStampArrival));
        BYTES_writeBig<std::uint32_t>(end + 4, now);
        BYTES_writeBig<std::uint16_t>(end + 8, std::uint16_t((m_average + m_deviation + 1) / 2));
        BYTES_writeBig<std::uint16_t>(end + 10, 0);
        end += kTimingBytes;
    }
    *end++ = std::byte(kind | (withTiming ? kWithTiming : 0));

    const int result = m_transport->send(std::span(packet.data(), end),
                                         kind == kLinkUnreliable ? Delivery::unreliable : Delivery::reliable);
    if (result <= 0)
        return result;
    if (withTiming)
        m_lastTiming = now;
    m_status.lastSend = now;
    m_status.bytesSent += std::uint32_t(payload.size()) + 1;
    m_recentBytes += std::uint32_t(payload.size()) + 1;
    ++m_recentPackets;
    updateLight(m_status.sendLight, now, now);
    return result;
}

std::optional<LinkPacket> NetGameLink::receive()
{
    const std::lock_guard guard(m_lock);
    if (NetNow() - m_lastUpdate > kTimingInterval) // not every transport calls back
        update();
    if (m_received.empty())
        readTransport();
    if (m_received.empty())
        return {};
    const std::span<const std::byte> payload = m_received.bytes(0);
    LinkPacket packet;
    packet.kind = std::uint8_t(m_received[0].number);
    packet.length = std::uint8_t(payload.size());
    std::ranges::copy(payload, packet.payload.begin());
    m_received.pop();
    return packet;
}

void NetGameLink::readTransport()
{
    // A nested call, from an update() that the transport sets off during its receive(), leaves the
    // packets to the outer loop.
    if (m_reading)
        return;
    m_reading = true;
    // Only so many at once: a flood of packets that aren't for the game must not hold it up.
    for (int i = 0; i < kBufferedPackets && !m_received.full() && readPacket(); ++i)
    {
    }
    m_reading = false;
}

// Returns whether there was a packet.
bool NetGameLink::readPacket()
{
    std::array<std::byte, kMostWireBytes> buffer;
    NetTick arrival;
    const int length = m_transport->receive(buffer, &arrival);
    if (length <= 0)
        return false;
    // Too long to come from this link, so it is dropped; true lets the loop go on to the packets
    // behind it.
    if (length > int(buffer.size()))
        return true;

    m_status.lastReceive = NetNow();
    m_status.bytesReceived += std::uint32_t(length);
    updateLight(m_status.receiveLight, m_status.lastReceive, m_status.lastReceive);
    std::span<std::byte> payload = std::span(buffer).first(std::size_t(length - 1));
    std::uint8_t kind = std::uint8_t(buffer[payload.size()]);
    if (kind & kWithTiming)
    {
        if (payload.size() < kTimingBytes)
            return true;
        takeTiming(payload.last(kTimingBytes), arrival);
        payload = payload.first(payload.size() - kTimingBytes);
        kind &= std::uint8_t(~kWithTiming);
    }
    // Without a timing block, up to 252 bytes could have fitted the buffer, more than a LinkPacket
    // takes.
    if (payload.size() > LinkPacket::kMostBytes)
        return true;

    switch (kind)
    {
    case kLinkKeepAlive:
        break;
    case kLinkEcho:
        if (payload.size() < 2)
            break;
        // The number is lowered in place before the packet goes back, so an echo that arrives with
        // 3 is sent three more times, in turns, and ends when 0 arrives.
        if (const auto hops = BYTES_readLittle<std::uint16_t>(payload.data()); hops > 0)
        {
            BYTES_writeLittle<std::uint16_t>(payload.data(), std::uint16_t(hops - 1));
            sendPacket(kLinkEcho, payload, false);
        }
        break;
    case kLinkDisconnect:
        m_transport->disconnect();
        break;
    default:
        m_received.push(payload, arrival, kind);
    }
    return true;
}

void NetGameLink::takeTiming(std::span<const std::byte> block, NetTick arrival)
{
    const int gap = int(std::max<NetTick>(arrival - m_peerStampArrival, 10));
    m_peerStampArrival = arrival;
    // Kept even if the sample below is ignored: the first block has no stamp to answer, but its
    // own stamp is what makes the answer measurable.
    m_peerStamp = BYTES_readBig<std::uint32_t>(&block[4]);
    m_status.peerLatencyHalf = BYTES_readBig<std::uint16_t>(&block[8]);

    // If the block contains no stamp of this machine, the computed difference is far outside these limits and
    // is ignored.
    constexpr int kMostRoundTrip = 2500;
    const int sample = int(arrival - BYTES_readBig<std::uint32_t>(&block[0]));
    if (sample < 0 || sample > kMostRoundTrip)
        return;
    // Smoothed, with more weight for a sample that comes after a longer time.
    constexpr int kFullWeight = 1024;
    const int weight = std::min(gap, kFullWeight);
    // The deviation comes first because it needs the old average. With average 100, deviation 0, a
    // gap of 256 and a sample of 140, it becomes 40 * 256 / 1024 = 10, the average 110 and the
    // latency 120. After a gap of 1024 ms or more the sample alone counts.
    m_deviation =
        weight == kFullWeight
            ? 0
            : (std::abs(sample - m_average) * weight + m_deviation * (kFullWeight - weight)) / kFullWeight;
    m_average = (m_average * (kFullWeight - weight) + sample * weight) / kFullWeight;
    m_status.latency = m_average + m_deviation;

    constexpr NetTick kSlotTime = 250;
    const auto value = std::uint16_t(sample);
    // Slots begin with a sample, not by the clock, so silence uses none up.
    if (arrival - m_historySlotStart >= kSlotTime)
    {
        m_historySlotStart = arrival;
        m_history.newest = (m_history.newest + 1) % int(m_history.slots.size());
        m_history.slots[m_history.newest] = {value, value, value, 1};
        return;
    }
    LatencySlot& slot = m_history.slots[m_history.newest];
    slot.least = std::min(slot.least, value);
    slot.most = std::max(slot.most, value);
    slot.average = std::uint16_t((value + slot.average * slot.count) / (slot.count + 1));
    ++slot.count;
}

void NetGameLink::update()
{
    // Cleared first, so that a callback missed during this update is still made up for later.
    m_updateMissed = false;
    readTransport();
    const NetTick now = m_lastUpdate = NetNow();
    computeRates(now);
    updateLight(m_status.sendLight, now, m_status.lastSend);
    updateLight(m_status.receiveLight, now, m_status.lastReceive);

    constexpr int kMostWaiting = 7; // the line is busy enough
    // An empty packet only asks how busy the transport is. IpTransport answers with the packets
    // waiting plus one, so a keepalive goes out with at most six waiting, and not at all without a
    // connection. Its timing block keeps the round trip measured in silence too.
    if (now - m_status.lastSend > kKeepAliveInterval)
        if (const int waiting = m_transport->send({}); waiting > 0 && waiting <= kMostWaiting)
            sendPacket(kLinkKeepAlive, {}, true);
}

void NetGameLink::computeRates(NetTick now)
{
    const NetTick elapsed = now - m_lastRates;
    if (elapsed < 1000)
        return;
    constexpr std::uint32_t kDatagramHeaderBytes = 41;
    const TransportCounters counters = m_transport->counters();
    // The counters run on, so the change since the last time counts: 10 datagrams with 500 bytes
    // make 10 * 41 + 500 = 910.
    const std::uint32_t wireBytes =
        (counters.datagramsSent - m_countersThen.datagramsSent) * kDatagramHeaderBytes + counters.bytesSent -
        m_countersThen.bytesSent;
    m_status.bytesPerSecond = m_recentBytes * 1000 / elapsed;
    m_status.packetsPerSecond = m_recentPackets * 1000 / elapsed;
    m_status.wireBytesPerSecond = wireBytes * 1000 / elapsed;
    m_countersThen = counters;
    m_recentBytes = m_recentPackets = 0;
    m_lastRates = now;
}

LinkStatus NetGameLink::status()
{
    const std::lock_guard guard(m_lock);
    const TransportState state = m_transport->state();
    m_status.clock = NetNow();
    m_status.pending = state == TransportState::connecting;
    m_status.open = m_status.pending || state == TransportState::connected;
    return m_status;
}

NetGameLink::LatencyHistory NetGameLink::latencyHistory()
{
    const std::lock_guard guard(m_lock);
    return m_history;
}
