// Packets over one TCP connection: each follows its length, a little-endian number of 16 bits. A length of 0
// keeps the connection alive.
#pragma once

#include "comm/net/ip_transport.h"

std::unique_ptr<Transport> TransportCreateTcp(int largestPacket, int receiveSlots, int sendSlots);

class TransportTcp final : public IpTransport
{
public:
    TransportTcp(int largestPacket, int receiveSlots, int sendSlots);
    ~TransportTcp() override;

    std::string_view kind() const override { return "TCP"; }
    void disconnect() override;

private:
    int open(State state, const NetAddrParts& address) override;
    void service() override;
    PacketRing& outgoing() override { return m_outgoing; }
    void queue(std::span<const std::byte> packet) override;

    void begin(State state, NetSockPointer sock);
    int startConnecting();
    bool receiveSome();
    void sendFrames();

    NetSockPointer m_sock;
    SocketAddress m_address; // to connect to or to listen on
    PacketRing m_outgoing;

    struct Frame // being received or sent
    {
        std::vector<std::byte> bytes;
        std::size_t size = 0, done = 0;
    };
    Frame m_incomingFrame, m_outgoingFrame;
    NetTick m_arrival = 0; // of the incoming frame's first byte
};
