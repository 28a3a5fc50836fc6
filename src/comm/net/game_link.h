// The packets of a linked match, on any transport. The link measures the round trip, keeps the line alive
// while the game is silent, and tells how much goes over it.
#pragma once

#include "comm/net/packet_ring.h"
#include "comm/net/transport.h"

#include <array>
#include <memory>
#include <optional>

enum LinkPacketKind : std::uint8_t
{
    kLinkKeepAlive = 0, // these three never reach the other machine's game
    kLinkEcho = 1, // begins with a little-endian number of 16 bits: how often it is still to be sent back
    kLinkDisconnect = 3, // ends the connection instead of being sent
    kLinkData = 5,
    kLinkUnreliable = 6, // data that may be lost, if the transport offers that
};

struct LinkPacket
{
    static constexpr int kMostBytes = 240;

    std::uint8_t kind, length;
    std::array<std::byte, kMostBytes> payload;

    std::span<const std::byte> bytes() const { return std::span(payload).first(length); }
};

// All times are in milliseconds of the clock NetNow.
struct LinkStatus
{
    // Shows traffic: while there is some, it goes on and off ten times a second.
    struct Light
    {
        bool on = false;
        NetTick since = 0;
    };

    NetTick clock = 0;       // when this status was read
    int latency = 0;         // the round trip and how much it varies
    int peerLatencyHalf = 0; // half of what the other machine measures
    NetTick created = 0;
    std::uint32_t bytesSent = 0, bytesReceived = 0; // payloads and kinds
    NetTick lastSend = 0, lastReceive = 0;
    Light sendLight, receiveLight;
    std::uint32_t bytesPerSecond = 0, packetsPerSecond = 0; // sent
    std::uint32_t wireBytesPerSecond = 0;                   // with the headers of the datagrams
    bool pending = false;                                   // not connected yet
    bool open = false;                                      // pending or connected
};

class NetGameLink
{
public:
    explicit NetGameLink(std::unique_ptr<Transport> transport);
    ~NetGameLink();

    // The kind is below 64. Returns a positive number if the packet is on its way, 0 if it must be tried
    // again later, or a TransportResult.
    int send(std::uint8_t kind, std::span<const std::byte> payload);

    // Returns the oldest packet that has arrived.
    std::optional<LinkPacket> receive();

    LinkStatus status();

    // Round trips in the last eight seconds of traffic: a ring of quarters of a second.
    struct LatencySlot
    {
        std::uint16_t least, most, average, count;
    };
    struct LatencyHistory
    {
        std::array<LatencySlot, 32> slots;
        int newest = 0;
    };
    LatencyHistory latencyHistory();

    Transport& transport() { return *m_transport; }

private:
    void update();
    void readTransport();
    bool readPacket();
    void takeTiming(std::span<const std::byte> block, NetTick arrival);
    int sendPacket(std::uint8_t kind, std::span<const std::byte> payload, bool withTiming);
    void computeRates(NetTick now);

    std::unique_ptr<Transport> m_transport;
    NetLock m_lock; // whoever holds the transport's lock may only try this one
    PacketRing m_received;
    bool m_reading = false; // reading may service the transport, which calls update()
    std::atomic<bool> m_updateMissed = false;
    NetTick m_lastUpdate;

    NetTick m_lastTiming; // when the last timing block was sent
    NetTick m_peerStamp = 0, m_peerStampArrival;
    int m_average = 0, m_deviation = 0; // of the round trip
    LatencyHistory m_history;
    NetTick m_historySlotStart;

    LinkStatus m_status;
    NetTick m_lastRates;
    std::uint32_t m_recentBytes = 0, m_recentPackets = 0; // sent since then
    TransportCounters m_countersThen{};
};
