// Whether the network library stands what no well-meaning machine would send.

#include "comm/net/game_link.h"
#include "comm/net/lan_name_service.h"
#include "comm/net/srp_transport.h"
#include "comm/net/tcp_transport.h"
#include "comm/net/udp_transport.h"
#include "lab/link/machines.h"
#include "lab/link/own_network.h"

#include <random>

namespace
{

using Bytes = std::vector<std::byte>;

// Noise, or a copy of one of the samples with a few changes.
Bytes makeNoise(std::mt19937& random, std::span<const Bytes> samples, std::size_t mostBytes)
{
    Bytes bytes;
    if (random() % 4 > 0)
        bytes = samples[random() % samples.size()];
    if (bytes.empty() || random() % 4 == 0) // also longer or shorter
    {
        std::size_t known = bytes.size();
        bytes.resize(random() % (mostBytes + 1));
        for (; known < bytes.size(); ++known)
            bytes[known] = std::byte(random());
    }
    for (std::uint32_t changes = random() % 4; changes > 0 && !bytes.empty(); --changes)
        bytes[random() % bytes.size()] = std::byte(random());
    return bytes;
}

void useLink(NetGameLink& link, std::mt19937& random)
{
    while (link.receive())
    {
    }
    std::array<std::byte, LinkPacket::kMostBytes> payload{};
    const std::uint8_t kind = random() % 2 ? std::uint8_t(kLinkData) : std::uint8_t(kLinkEcho);
    link.send(kind, std::span(payload).first(2 + random() % 100));
}

using Create = std::unique_ptr<Transport> (*)(int largestPacket, int receiveSlots, int sendSlots);

// A guest's datagrams reach the host through a socket in between, which goes on alone when it has seen
// enough.
int sendDatagramNoise(Create create, int count)
{
    std::mt19937 random(1);
    Socket between(SocketKind::datagram);
    between.bind({kLoopbackHost, 0});
    const std::uint16_t hostPort = Lab::freePort();
    const std::uint16_t guestPort = Lab::freePort();

    NetGameLink host(create(254, 32, 32));
    const std::string hostAddress = ":" + std::to_string(hostPort);
    if (host.transport().listen(hostAddress) < 0)
        return 1;
    std::vector<Bytes> samples; // the first asks for a connection
    {
        NetGameLink guest(create(254, 32, 32));
        if (guest.transport().connect("127.0.0.1:" + std::to_string(guestPort) + ":" +
                                      std::to_string(between.localAddress().port)) < 0)
            return 1;
        constexpr std::size_t kEnoughSamples = 300;
        while (samples.size() < kEnoughSamples)
        {
            useLink(host, random);
            useLink(guest, random);
            std::array<std::byte, 600> buffer;
            SocketAddress from;
            while (const int length = std::max(between.receive(buffer, &from), 0))
            {
                const auto datagram = std::span(buffer).first(std::size_t(length));
                between.sendTo(datagram, {kLoopbackHost, from.port == hostPort ? guestPort : hostPort});
                samples.emplace_back(datagram.begin(), datagram.end());
            }
        }
    }
    for (int i = 0; i < count; ++i)
    {
        if (host.transport().state() == TransportState::idle) // the noise has ended the connection
        {
            host.transport().disconnect();
            host.transport().listen(hostAddress);
            between.sendTo(samples[0], {kLoopbackHost, hostPort});
        }
        between.sendTo(makeNoise(random, samples, 600), {kLoopbackHost, hostPort});
        constexpr int kAtOnce = 8;
        if (i % kAtOnce == 0)
            useLink(host, random);
        std::array<std::byte, 1> ignored;
        between.receive(ignored);
    }
    return 0;
}

int sendStreamNoise(int count)
{
    std::mt19937 random(1);
    const SocketAddress address{kLoopbackHost, Lab::freePort()};

    std::vector<Bytes> samples;
    for (int size = 0; size < 254; ++size) // as frames
    {
        Bytes frame(std::size_t(size) + 2);
        frame[0] = std::byte(size);
        samples.push_back(frame);
    }
    NetGameLink host(TransportCreateTcp(254, 32, 32));
    Socket guest;
    for (int i = 0; i < count; ++i)
    {
        if (host.transport().state() == TransportState::idle)
        {
            host.transport().disconnect();
            if (host.transport().listen(":" + std::to_string(address.port)) < 0)
                return 1;
            guest = Socket(SocketKind::stream);
            guest.connect(address);
        }
        guest.send(makeNoise(random, samples, 600));
        useLink(host, random);
    }
    return 0;
}

// One program hears what the other broadcasts.
int sendAnnouncementNoise(int machine, int count, std::atomic<bool>& done)
{
    if (machine == 0)
    {
        NET_startup();
        const auto service = LanNameService::share();
        while (service && !done)
        {
            service->list("name", {}, true);
            service->find({}, {});
            THREAD_sleep(1);
        }
        return service ? 0 : 1;
    }
    std::mt19937 random(1);
    Bytes sample(224);
    constexpr std::string_view kStart("gQV\2\0\0\0\0name", 12);
    std::ranges::copy(std::as_bytes(std::span(kStart)), sample.begin());
    sample[40] = std::byte('k');
    sample[104] = std::byte('t');
    Socket socket(SocketKind::datagram);
    constexpr SocketAddress kEverybody{0x7FFFFFFF, 9999};
    for (int i = 0; i < count; ++i)
    {
        socket.sendTo(makeNoise(random, std::span(&sample, 1), 300), kEverybody);
        if (i % 100 == 0)
            THREAD_sleep(1); // for the worker, which reads a hundred at a time
    }
    done = true;
    return 0;
}

const Lab::LinkCheck
    kNoise("a million datagrams of noise and damaged copies do no harm",
           [](bool brief)
           {
               const int unit = brief ? 2000 : 100'000;
               const auto run = [](const char* what, int count, const std::function<int()>& send)
               {
                   const bool good =
                       Lab::finishProcesses({Lab::startProcess(send)}, 600, [] { THREAD_sleep(5); });
                   std::printf("  %d to %s%s\n", count, what, good ? "" : "  FAILS");
                   return good;
               };
               bool good = run("the windowed transport", 5 * unit,
                               [&] { return sendDatagramNoise(TransportCreateUdp2, 5 * unit); });
               good = run("the acknowledged transport", 3 * unit,
                          [&] { return sendDatagramNoise(TransportCreateUdp, 3 * unit); }) &&
                      good;
               good = run("a TCP connection", unit, [&] { return sendStreamNoise(unit); }) && good;
               const Lab::Shared<std::atomic<bool>> done;
               const Lab::Outcome announcements =
                   runOnOwnNetwork(Lab::OwnNetwork::loopback, 600,
                                   [&](int machine) { return sendAnnouncementNoise(machine, unit, *done); });
               std::printf("  %d to the LAN name service%s\n", unit,
                           announcements == Lab::Outcome::bad ? "  FAILS" : "");
               good = good && announcements != Lab::Outcome::bad;
               return good ? Lab::Outcome::good : Lab::Outcome::bad;
           });

} // namespace
