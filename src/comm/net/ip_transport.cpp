#include "comm/net/ip_transport.h"

#include "comm/net/address.h"

IpTransport::IpTransport(NetLock& lock, int largestPacket, int receiveSlots)
    : m_lock(lock), m_received(largestPacket, receiveSlots)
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
        constexpr std::uint32_t kLoopback = 0x7F000001;
        host = NetAddrLocal();
        host = host ? host : kLoopback;
    }
    if (!host)
        return 0;
    text = NetAddrText(host);
    return 1;
}

int IpTransport::peek(std::span<std::byte> buffer, NetTick* arrival)
{
    const std::lock_guard guard(m_lock);
    if (m_received.empty())
        service();
    if (m_received.empty())
        return kTransportNothing;
    const std::span<const std::byte> packet = m_received.bytes(0);
    std::copy_n(packet.begin(), std::min(packet.size(), buffer.size()), buffer.begin());
    if (arrival)
        *arrival = m_received[0].tick;
    return int(packet.size());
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

void IpTransport::callEventCallback()
{
    const NetTick now = NetNow();
    constexpr NetTick kMostBetweenEvents = 250; // the callback's owner also works while nothing arrives
    if (!m_eventCallback || m_inEventCallback ||
        !(m_packetsArrived || now - m_lastEvent >= kMostBetweenEvents))
        return;
    m_packetsArrived = false;
    m_lastEvent = now;
    m_inEventCallback = true;
    m_eventCallback();
    m_inEventCallback = false;
}
