// The first choice for a match between two machines: packets over UDP, numbered and acknowledged, with up to
// 2048 bytes on their way at once. Packets that wait together leave in one datagram, and small ones are
// repeated until they are acknowledged, so that a lost datagram seldom delays the game.
//
// Several transports may listen on one port, and each accepts one machine. All are serviced together.
//
// A datagram holds two little-endian words and a payload. The first word is a DatagramKind or the packet's
// number; its top four bits tell how many older packets follow in the payload, each with its length behind
// it. The second word acknowledges all packets up to that number. The numbers last for a month of play.
#pragma once

#include "comm/net/ip_transport.h"
#include "comm/net/send_window.h"

// Makes a TransportUdp. A TransportSrp comes from TransportCreateUdp().
std::unique_ptr<Transport> TransportCreateUdp2(int largestPacket, int receiveSlots, int sendSlots);

class TransportUdp final : public IpTransport
{
public:
    static constexpr int kLargestPayload = 512; // of a datagram, and the largest packet

    TransportUdp(int largestPacket, int receiveSlots, int sendSlots);
    ~TransportUdp() override;

    std::string_view kind() const override { return "UDP "; }
    void disconnect() override;

private:
    struct Datagram;

    static void serviceInTurn(); // on the worker
    static bool pump();
    static void handOver(const Datagram& datagram);

    int open(State state, const NetAddrParts& address) override;
    void service() override;
    PacketRing& outgoing() override { return m_outgoing.packets(); }
    void queue(std::span<const std::byte> packet) override;
    int findSocket(State state, std::uint16_t port);
    bool take(const Datagram& datagram);
    bool takePackets(const Datagram& datagram);
    void sendWhatIsDue();
    void knock(std::uint32_t first, std::uint32_t second);
    void sendAcknowledgement(NetTick silence);
    bool sendPackets();
    int sendBundle(int window);
    void sendWords(std::uint32_t first, std::uint32_t second);
    void sendDatagram(std::span<const std::byte> datagram);

    std::shared_ptr<NetSock> m_sock; // shared by the transports that listen on one port
    SocketAddress m_peer;
    std::uint16_t m_sharedPort = 0;   // this machine's own, if it was chosen; the other one may use the same
    std::uint32_t m_connectionId = 0; // chosen by the connecting side

    SendWindow m_outgoing;
    // A datagram takes in older packets as long as its first word, which counts them, is no higher than this.
    std::uint32_t m_redundancyLimit = 0;

    std::uint32_t m_nextExpected = 0;
    std::uint32_t m_acknowledgedTo = 0; // the value of m_nextExpected that the other machine was told last
    int m_bytesSinceAcknowledgement = 0;

    NetTick m_lastReceive = 0;
};
