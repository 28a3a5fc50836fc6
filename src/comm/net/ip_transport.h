// What the transports for IP networks share: their states, the packets that have arrived, the event callback,
// and the names of machines.
#pragma once

#include "comm/net/address.h"
#include "comm/net/packet_ring.h"
#include "comm/net/sock.h"
#include "comm/net/transport.h"

class IpTransport : public Transport
{
public:
    int resolve(std::string_view name, std::string& text, std::string_view separator) override;
    int listen(std::string_view address) override;
    int connect(std::string_view address) override;
    void stopListening() override { disconnect(); }
    TransportState state() override;
    int send(std::span<const std::byte> packet, Delivery delivery) override;
    int peek(std::span<std::byte> buffer, NetTick* arrival) override;
    int receive(std::span<std::byte> buffer, NetTick* arrival) override;
    void setEventCallback(EventCallback callback) override;
    TransportCounters counters() override;

protected:
    enum class State
    {
        idle,
        connecting,
        listening,
        connected,
        closed,  // by the other machine, or after an error
        unusable // the port to listen on was taken
    };
    static constexpr NetTick kServiceInterval = 100, kHandshakeInterval = 1000;

    // Several transports may share one lock.
    IpTransport(int largestPacket, int receiveSlots, NetLock* sharedLock = nullptr);

    // All of these are called with the lock held.

    // Begins to listen or to connect. Returns 0 or a TransportResult.
    virtual int open(State state, const NetAddrParts& address) = 0;
    // Reads from the network and sends what is due.
    virtual void service() = 0;
    // Returns the packets that the other machine doesn't have yet.
    virtual PacketRing& outgoing() = 0;
    // Adds to these packets, for which there is room, and sends what can be sent.
    virtual void queue(std::span<const std::byte> packet) = 0;
    // Returns false if the transport delivers everything reliably.
    virtual bool sendUnreliably(std::span<const std::byte>) { return false; }
    // From now on the worker calls service() for this socket, unless the lock is taken.
    void serviceRegularly(NetSock& sock);
    void callEventCallback(); // if it is due; at the end of each service

    // What the address "host:port:port2" means to a datagram transport. Without port2 the connecting side
    // uses port + 1 and the listening side port. A listener need not be given the other machine.
    struct Ends
    {
        std::uint16_t ownPort;
        SocketAddress peer;
    };
    static Ends endsOf(State state, const NetAddrParts& address);

private:
    int start(State state, std::string_view address);

    NetLock m_ownLock;

protected:
    NetLock& m_lock; // guards the whole transport
    State m_state = State::idle;
    PacketRing m_received;
    TransportCounters m_counters{};
    bool m_packetsArrived = false; // since the last call of the event callback
    NetTick m_lastSend = 0;

private:
    EventCallback m_eventCallback;
    NetTick m_lastEvent = 0;
    bool m_inEventCallback = false;
};
