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
        closed, // by the other machine, or after an error
        unusable
    };
    static constexpr NetTick kServiceInterval = 100, kHandshakeInterval = 1000;

    // Several transports may share one lock.
    IpTransport(int largestPacket, int receiveSlots, NetLock* sharedLock = nullptr);

    // All of these are called with the lock held.
    virtual int open(State state,
                     const NetAddrParts& address) = 0; // to listen or connect; returns 0 or an error
    virtual void service() = 0;                        // reads from the network and sends what is due
    virtual PacketRing& outgoing() = 0;                // the packets that the other machine doesn't have yet
    virtual void queue(std::span<const std::byte> packet) = 0;                // there is room for it
    virtual bool sendUnreliably(std::span<const std::byte>) { return false; } // false if not offered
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
