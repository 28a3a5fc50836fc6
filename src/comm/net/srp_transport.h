// Packets over UDP for two machines that know each other's address in advance, so that either can speak
// first. One reliable packet is on its way at a time; unreliable ones are sent at once and never again.
//
// The first byte of a datagram is a type from 16 to 20, or a packet's number from 0 to 63 with its kind in
// the top two bits. The packet follows.
#pragma once

#include "comm/net/ip_transport.h"

// Makes a TransportSrp. A TransportUdp comes from TransportCreateUdp2().
std::unique_ptr<Transport> TransportCreateUdp(int largestPacket, int receiveSlots, int sendSlots);

class TransportSrp final : public IpTransport
{
public:
    TransportSrp(int largestPacket, int receiveSlots, int sendSlots);
    ~TransportSrp() override;

    std::string_view kind() const override { return "SRP"; }
    void disconnect() override;

private:
    int open(State state, const NetAddrParts& address) override;
    void service() override;
    PacketRing& outgoing() override { return m_outgoing; }
    void queue(std::span<const std::byte> packet) override;
    bool sendUnreliably(std::span<const std::byte> packet) override;

    void takeStranger(std::uint8_t type, SocketAddress from);
    void take(std::uint8_t type, std::span<const std::byte> packet);
    void store(std::span<const std::byte> packet);
    void sendWhatIsDue();
    void sendType(int type, std::span<const std::byte> packet = {});

    NetSockPointer m_sock;
    SocketAddress m_peer;
    PacketRing m_outgoing;
    int m_freeReserve; // slots for received packets that unreliable ones leave free
    std::vector<std::byte> m_incomingDatagram, m_outgoingDatagram;

    int m_nextNumber = 0, m_nextUnreliable = 0;
    int m_lastReceived = -1, m_lastUnreliableReceived = -1; // -1 before the first
    bool m_sent = false;                                    // the oldest packet
};
