/*
 * Sends numbered packets both ways between two processes and checks that they arrive whole, once
 * and in order. The receiver computes each expected packet from its number, so it needs no copy
 * from the sender. Counts, sending times and latencies lie in shared memory, where each machine
 * sees the other's progress and exchangePackets collects the results at the end. The host must
 * listen before the guest connects, and each side waits for its connection before it sends.
 */
#include "lab/link/traffic.h"

#include "comm/net/game_link.h"
#include "lab/link/machines.h"
#include "platform/clock.h"

#include <random>

namespace
{

constexpr int kHost = 0, kGuest = 1;

struct SharedTraffic
{
    std::atomic<bool> hostListens;
    struct Machine
    {
        std::atomic<int> arrived;
        std::atomic<bool> damaged; // a packet was not the one that had to come next
        // When the other machine sent each packet, in nanoseconds.
        std::array<std::atomic<std::uint64_t>, Lab::Traffic::kMostPackets> sentAt;
        // Valid only up to arrived, because receive writes an entry before it raises that count.
        std::array<double, Lab::Traffic::kMostPackets> milliseconds; // of the packets that arrived here
        int linkLatency;
        TransportCounters counters;
    };
    std::array<Machine, 2> machines;
};

// The number of a packet decides its size and all its bytes.
std::span<const std::byte> makePacket(int sender, int number, const Lab::Traffic& traffic,
                                      std::span<std::byte, 253> buffer)
{
    // Each pair of sender and number has a seed of its own: packet 3 uses 6 from the host and 7
    // from the guest.
    std::mt19937 random(std::uint32_t(number * 2 + sender));
    for (std::byte& byte : buffer)
        byte = std::byte(random());
    constexpr int kStep = 37; // reaches every size, small ones next to large ones
    // Without a fixed size, packets 0, 1 and 2 have 1, 38 and 75 bytes, and with 253 as the
    // largest, packet 7 wraps round to 7. None is empty, since an empty span means that nothing
    // has arrived.
    const int largest = traffic.asMatch ? LinkPacket::kMostBytes : int(buffer.size());
    return buffer.first(
        std::size_t(traffic.size ? std::clamp(traffic.size, 1, largest) : 1 + number * kStep % largest));
}

// A transport alone, or with the game link on it.
class Endpoint
{
public:
    Endpoint(std::unique_ptr<Transport> transport, bool asMatch)
        : m_transport(*transport), m_owned(std::move(transport))
    {
        if (asMatch)
            m_link.emplace(std::move(m_owned));
    }

    Transport& transport() { return m_transport; }
    int latency() { return m_link ? m_link->status().latency : 0; }

    bool send(std::span<const std::byte> packet)
    {
        return (m_link ? m_link->send(kLinkData, packet) : m_transport.send(packet)) > 0;
    }
    std::span<const std::byte> receive()
    {
        if (m_link)
        {
            // Kept in a member so that the returned bytes outlast this call; the next call
            // replaces them.
            m_packet = m_link->receive();
            return m_packet ? m_packet->bytes() : std::span<const std::byte>();
        }
        const int length = m_transport.receive(m_buffer);
        return std::span(m_buffer).first(std::size_t(std::max(length, 0)));
    }

private:
    // Declared before m_owned, and so bound before the pointer is moved from. Handing the pointer
    // on to the link doesn't move the transport itself.
    Transport& m_transport;
    std::unique_ptr<Transport> m_owned;
    std::optional<NetGameLink> m_link;
    std::optional<LinkPacket> m_packet;
    std::array<std::byte, 300> m_buffer;
};

class TrafficMachine
{
public:
    TrafficMachine(int side, Endpoint& endpoint, const Lab::Traffic& traffic, SharedTraffic& shared)
        : m_side(side), m_endpoint(endpoint), m_traffic(traffic), m_own(shared.machines[side]),
          m_other(shared.machines[1 - side])
    {
    }

    int run()
    {
        const std::uint64_t start = PLATFORM_nanoseconds();
        while (!m_own.damaged)
        {
            // After 250 ms at 100 a second, 250000 * 100 / 1000000 makes 25 packets due. Without a
            // rate all are due at once.
            const auto due = m_traffic.perSecond ? (PLATFORM_nanoseconds() - start) / 1000 *
                                                       std::uint64_t(m_traffic.perSecond) / 1'000'000
                                                 : std::uint64_t(m_traffic.packets);
            while (m_sent < std::min(int(due), m_traffic.packets) && send())
            {
            }
            receive();
            // A machine that has everything stays until the other has too; leaving would close the
            // link under packets still on their way.
            if (m_own.arrived == m_traffic.packets && m_other.arrived == m_traffic.packets)
                return 0;
            THREAD_sleep(m_traffic.perSecond ? 5 : 1);
        }
        return 1;
    }

private:
    bool send()
    {
        std::array<std::byte, 253> buffer;
        // The time goes into the receiver's record before the packet leaves, so it is there on
        // arrival. A refused packet keeps its first time, and its wait counts as delay.
        if (auto& sentAt = m_other.sentAt[m_sent]; sentAt == 0) // it counts from the first attempt
            sentAt = PLATFORM_nanoseconds();
        if (!m_endpoint.send(makePacket(m_side, m_sent, m_traffic, buffer)))
            return false;
        ++m_sent;
        return true;
    }

    void receive()
    {
        for (auto packet = m_endpoint.receive(); !packet.empty(); packet = m_endpoint.receive())
        {
            std::array<std::byte, 253> buffer;
            // The count of arrived packets is also the number expected next, so a lost, repeated
            // or swapped packet fails the comparison. The check for a surplus one comes first and
            // keeps the index within the arrays, provided that packets is at most kMostPackets.
            const int number = m_own.arrived;
            if (number == m_traffic.packets ||
                !std::ranges::equal(packet, makePacket(1 - m_side, number, m_traffic, buffer)))
            {
                m_own.damaged = true;
                return;
            }
            m_own.milliseconds[number] = double(PLATFORM_nanoseconds() - m_own.sentAt[number]) / 1e6;
            ++m_own.arrived;
        }
    }

    int m_side;
    Endpoint& m_endpoint;
    const Lab::Traffic& m_traffic;
    SharedTraffic::Machine &m_own, &m_other;
    int m_sent = 0;
};

int runTrafficMachine(int side, const Lab::LinkLine& line, const Lab::Traffic& traffic, SharedTraffic& shared)
{
    Endpoint endpoint(line.createTransport(side), traffic.asMatch);
    Transport& transport = endpoint.transport();
    if (side == kHost)
        shared.hostListens = transport.listen(line.hostAddress()) == 0;
    // If listening fails, the flag stays false and both sides wait here until the time limit.
    while (!shared.hostListens)
        THREAD_sleep(1);
    if (side == kGuest && transport.connect(line.guestAddress()) < 0)
        return 1;
    while (transport.state() != TransportState::connected)
        THREAD_sleep(1);

    const int result = TrafficMachine(side, endpoint, traffic, shared).run();
    shared.machines[side].linkLatency = endpoint.latency();
    shared.machines[side].counters = transport.counters();
    return result;
}

} // namespace

Lab::TrafficResult Lab::exchangePackets(LinkLine& line, const Traffic& traffic)
{
    const Shared<SharedTraffic> shared;
    const std::uint64_t start = PLATFORM_nanoseconds();
    const auto machine = [&](int side)
    { return [&, side] { return runTrafficMachine(side, line, traffic, *shared); }; };

    TrafficResult result;
    result.complete = runMachines(line, traffic.seconds, machine(kHost), machine(kGuest));
    result.secondsTaken = double(PLATFORM_nanoseconds() - start) / 1e9;
    for (const int side : {kHost, kGuest})
    {
        const SharedTraffic::Machine& one = shared->machines[side];
        result.arrived[side] = one.arrived;
        result.counters[side] = one.counters;
        result.milliseconds.insert(result.milliseconds.end(), one.milliseconds.begin(),
                                   one.milliseconds.begin() + one.arrived);
    }
    std::ranges::sort(result.milliseconds);
    result.linkLatency = shared->machines[kGuest].linkLatency;
    return result;
}

double Lab::quantile(const std::vector<double>& sorted, double part)
{
    // The position is rounded down: of five values, 0.5 takes index 2 and 0.99 takes index 3, as 4
    // * 0.99 is 3.96. The part must lie between 0 and 1.
    return sorted.empty() ? 0 : sorted[std::size_t(double(sorted.size() - 1) * part)];
}
