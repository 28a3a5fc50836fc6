// The outgoing packets of a transport that numbers them. A packet stays here until the other machine has
// acknowledged its number; only so many bytes may be on their way at once.
#pragma once

#include "comm/net/packet_ring.h"

#include <algorithm>

class SendWindow
{
public:
    static constexpr std::uint32_t kFirstNumber = 101; // lower ones mark requests, replies and the like
    static constexpr int kBytes = 2048;                // on their way at once

    SendWindow(int largestPacket, int slots) : m_packets(largestPacket, slots) {}

    void clear()
    {
        m_packets.clear();
        m_onTheWay = m_everSent = 0;
        m_nextNumber = kFirstNumber;
    }

    // The packets in the order of their numbers: first those on their way, then those still to be sent.
    PacketRing& packets() { return m_packets; }
    std::uint32_t nextNumber() const { return m_nextNumber; } // of the next packet to be queued
    std::uint32_t oldestNumber() const { return m_nextNumber - std::uint32_t(m_packets.count()); }
    int onTheWay() const { return m_onTheWay; }
    int everSent() const { return m_everSent; } // at least onTheWay(): more after a resend
    int unsent() const { return m_packets.count() - m_onTheWay; }
    int bytesOnTheWay()
    {
        int bytes = 0;
        for (int i = 0; i < m_onTheWay; ++i)
            bytes += int(m_packets[i].length);
        return bytes;
    }

    // The window must not be full, and the packet must be no longer than the largest.
    void push(std::span<const std::byte> packet, NetTick now) { m_packets.push(packet, now, m_nextNumber++); }
    void markSent(int packets)
    {
        m_onTheWay += packets;
        m_everSent = std::max(m_everSent, m_onTheWay);
    }
    // The other machine has all packets up to this number. Numbers that were never sent are ignored.
    void acknowledge(std::uint32_t number)
    {
        const std::uint32_t olderThanNumber = number - oldestNumber();
        if (olderThanNumber >= std::uint32_t(m_everSent))
            return;
        const int arrived = int(olderThanNumber) + 1;
        for (int i = 0; i < arrived; ++i)
            m_packets.pop();
        m_onTheWay = std::max(m_onTheWay - arrived, 0);
        m_everSent -= arrived;
    }
    // The newest packets on their way count as unsent again.
    void resend(int packets) { m_onTheWay = std::max(m_onTheWay - packets, 0); }
    void resendAll() { m_onTheWay = 0; }

private:
    PacketRing m_packets;
    int m_onTheWay = 0;
    int m_everSent = 0;
    std::uint32_t m_nextNumber = kFirstNumber;
};
