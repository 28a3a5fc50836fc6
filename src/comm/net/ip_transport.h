// What the transports for IP networks share: the packets that have arrived, the event callback, and the names
// of machines.
#pragma once

#include "comm/net/packet_ring.h"
#include "comm/net/sock.h"
#include "comm/net/transport.h"

class IpTransport : public Transport
{
public:
    int resolve(std::string_view name, std::string& text, std::string_view separator) override;
    int peek(std::span<std::byte> buffer, NetTick* arrival) override;
    int receive(std::span<std::byte> buffer, NetTick* arrival) override;
    void setEventCallback(EventCallback callback) override;
    TransportCounters counters() override;

protected:
    // The lock guards everything here and may be shared by several transports.
    IpTransport(NetLock& lock, int largestPacket, int receiveSlots);

    // Reads from the network and sends what is due. Called with the lock held.
    virtual void service() = 0;
    // Calls the event callback if it is due. Called with the lock held, at the end of each service.
    void callEventCallback();

    NetLock& m_lock;
    PacketRing m_received;
    TransportCounters m_counters{};
    bool m_packetsArrived = false; // since the last call of the event callback

private:
    EventCallback m_eventCallback;
    NetTick m_lastEvent = 0;
    bool m_inEventCallback = false;
};
