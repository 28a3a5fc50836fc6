// When to ask the other machine for a resend, on a line that keeps the order of what it carries. All that was
// on its way behind the missing packet still arrives and is no reason to ask again: each request makes the
// other machine start over from that packet, and a slow line would be busy with nothing else. But if the
// numbers start over without that packet, it was lost once more, and if they don't start over in time, the
// request was lost.
#pragma once

#include "comm/net/worker.h"

#include <algorithm>

class MissingPacket
{
public:
    // A frame behind the missing packet has arrived, with a packet of this number or with none before it.
    // Returns whether to ask now.
    bool isToBeRequested(std::uint32_t number, bool hasPacket, NetTick now)
    {
        const bool startsOver = hasPacket && std::int32_t(number - m_latest) <= 0;
        const bool isLate = now - m_lastRequest > m_repairTime;
        m_latest = hasPacket ? number : number - 1;
        if (m_requests > 0 && !startsOver && !isLate)
            return false;
        if (m_requests > 0 && !startsOver)
            m_repairTime = std::min(2 * m_repairTime, kLongestRepair); // perhaps the line is slow
        ++m_requests;
        m_lastRequest = now;
        return true;
    }
    // The packet has arrived, or none was missing.
    void end(NetTick now)
    {
        if (m_requests == 1)
            m_repairTime = std::clamp(2 * (now - m_lastRequest), kShortestRepair, kLongestRepair);
        m_requests = 0;
    }

private:
    static constexpr NetTick kShortestRepair = 100, kLongestRepair = 8000; // ms

    int m_requests = 0;         // for the packet that is missing now
    std::uint32_t m_latest = 0; // number that has arrived since
    NetTick m_lastRequest = 0;
    NetTick m_repairTime = 1000; // after which the packet should have come
};
