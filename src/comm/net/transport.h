// A transport carries packets between two machines so that they arrive once, whole and in the order in which
// they were sent. TransportTcp, TransportUdp, TransportSrp, TransportSerial and TransportModem do so over
// their kind of line; the game link (game_link.h) sits on any of them.
//
// Every transport is serviced by a thread of its own or by the network's worker (worker.h), and also within
// send(), peek() and receive(). All operations may be called from any thread.
#pragma once

#include "comm/net/worker.h"

#include <cstddef>
#include <functional>
#include <span>
#include <string>
#include <string_view>

// What the operations return in place of a count. Zero means that nothing is wrong.
enum TransportResult : int
{
    kTransportNoName = -1,
    kTransportWrongState = -2, // to listen or connect it must be idle, to send it must be connected
    kTransportBadAddress = -3, // a part of the address text is missing
    kTransportNoDevice = -4,   // the socket or device can't be opened
    kTransportNotBound = -5,   // the port is taken
    kTransportTooLong = -6,    // the packet is longer than the largest that the transport was made for
    kTransportNothing = -7,    // no packet has arrived
    kTransportNotReady = -8,   // the device belongs to another session
};

enum class TransportState
{
    idle = 1,
    connecting, // or listening
    connected,
    failed
};

enum class Delivery
{
    reliable,
    unreliable // at once, but perhaps never: where the transport offers it, else as reliable
};

struct TransportCounters
{
    std::uint32_t bytesSent, bytesReceived;
    std::uint32_t datagramsSent, datagramsReceived; // stay 0 where the line carries a stream of bytes
    std::uint32_t packetsRepeated;                  // because they may have been lost
};

class Transport
{
public:
    virtual ~Transport() = default; // disconnects

    virtual std::string_view kind() const = 0; // "TCP", "UDP ", "SRP", "SERIAL" or "TAPI"

    // Finds the address for a name, or lists what can be reached ("localhost"), joined by the separator.
    // Returns 1 with the text written, 0 if there is nothing to offer, or an error.
    virtual int resolve(std::string_view name, std::string& text, std::string_view separator) = 0;

    // Both return 0 or an error at once; state() tells when the other machine has answered.
    virtual int listen(std::string_view address) = 0;
    virtual int connect(std::string_view address) = 0;
    virtual void stopListening() = 0; // both lead back to idle
    virtual void disconnect() = 0;
    virtual TransportState state() = 0;

    // Queues a packet. Returns the number of packets that wait until the other machine has them, at least 1,
    // or 0 if no more can wait, or an error. An empty packet queues nothing and returns the number that wait
    // plus one.
    virtual int send(std::span<const std::byte> packet, Delivery delivery = Delivery::reliable) = 0;

    // Return the length of the oldest packet that has arrived, or kTransportNothing. The buffer gets as much
    // of the packet as it holds. receive() removes the packet.
    virtual int peek(std::span<std::byte> buffer, NetTick* arrival = nullptr) = 0;
    virtual int receive(std::span<std::byte> buffer, NetTick* arrival = nullptr) = 0;

    // Is called after packets have arrived, soon after it was set, and from time to time, by whichever thread
    // services the transport, which holds the transport's lock: the callback may call the transport, but must
    // not wait for another thread, nor create or destroy a transport. Null removes it; it is not running when
    // this returns.
    using EventCallback = std::function<void()>;
    virtual void setEventCallback(EventCallback callback) = 0;

    virtual TransportCounters counters() = 0;
};
