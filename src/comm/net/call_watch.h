// Tells from a modem's port whether the call is over. A modem lowers the line for its carrier, but many
// cables and adapters lack that line. All modems also write "NO CARRIER", and then nothing more. A packet may
// hold the same words, but then more bytes follow: the rest of its frame, and something else every second.
#pragma once

#include "comm/net/worker.h"
#include "platform/serial_port.h"

class CallWatch
{
public:
    void addReceived(std::span<const std::byte> bytes, NetTick now)
    {
        for (const std::byte byte : bytes)
            if (m_matched < kWords.size() && char(byte) == kWords[m_matched])
                ++m_matched;
            else
                m_matched = char(byte) == kWords[0];
        if (!bytes.empty())
            m_lastByte = now;
    }
    bool isOver(const SerialPort& port, NetTick now)
    {
        const bool carrier = port.hasCarrier();
        m_hadCarrier = m_hadCarrier || carrier;
        return (m_hadCarrier && !carrier) ||
               (m_matched == kWords.size() && now - m_lastByte >= kSilenceAfterWords);
    }

private:
    static constexpr std::string_view kWords = "\r\nNO CARRIER\r\n";
    static constexpr NetTick kSilenceAfterWords = 1500; // ms

    bool m_hadCarrier = false;
    std::size_t m_matched = 0; // characters of the words that the latest bytes spell
    NetTick m_lastByte = 0;
};
