// The packets that a transport has received or still has to deliver: a ring of slots of one size, allocated
// once.
#pragma once

#include "comm/net/worker.h"
#include "system/assert.h"

#include <algorithm>
#include <cstddef>
#include <cstring>
#include <span>
#include <vector>

class PacketRing
{
public:
    struct Packet
    {
        std::uint32_t length;
        NetTick tick;         // of its arrival, or of the moment when it was last sent
        std::uint32_t number; // if the transport numbers its packets; or what else its owner notes
    };

    // A ring of n slots holds n - 1 packets.
    PacketRing(int largestPacket, int slots)
        : m_largest(largestPacket), m_packets(slots), m_bytes(std::size_t(largestPacket) * slots)
    {
    }

    int largestPacket() const { return m_largest; }
    int count() const { return m_count; }
    bool empty() const { return m_count == 0; }
    bool full() const { return m_count + 1 >= int(m_packets.size()); }
    int room() const { return int(m_packets.size()) - 1 - m_count; }
    void clear() { m_first = m_count = 0; }

    // Packet 0 is the oldest.
    Packet& operator[](int index) { return m_packets[slot(index)]; }
    std::span<const std::byte> bytes(int index) const
    {
        return {&m_bytes[std::size_t(slot(index)) * m_largest], m_packets[slot(index)].length};
    }

    // Copies as much of the oldest packet as the buffer holds, and returns the packet's length.
    int copyOldest(std::span<std::byte> buffer, NetTick* arrival) const
    {
        const std::span<const std::byte> packet = bytes(0);
        std::copy_n(packet.begin(), std::min(packet.size(), buffer.size()), buffer.begin());
        if (arrival)
            *arrival = m_packets[slot(0)].tick;
        return int(packet.size());
    }

    // The ring must have room, and the packet must be no longer than the largest.
    void push(std::span<const std::byte> bytes, NetTick tick, std::uint32_t number = 0)
    {
        VORN_ASSERT(!full() && bytes.size() <= std::size_t(m_largest));
        const int at = slot(m_count++);
        m_packets[at] = {std::uint32_t(bytes.size()), tick, number};
        if (!bytes.empty())
            std::memcpy(&m_bytes[std::size_t(at) * m_largest], bytes.data(), bytes.size());
    }
    void pop()
    {
        VORN_ASSERT(!empty());
        m_first = slot(1);
        --m_count;
    }

private:
    int slot(int index) const { return (m_first + index) % int(m_packets.size()); }

    int m_largest;
    int m_first = 0, m_count = 0;
    std::vector<Packet> m_packets;
    std::vector<std::byte> m_bytes;
};
