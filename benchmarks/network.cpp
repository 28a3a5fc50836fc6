#include "allocations.h"
#include "comm/net/game_link.h"
#include "comm/net/udp_transport.h"
#include "hot_path.h"
#include "lab/link/machines.h"
#include "system/byte_order.h"

#include <csignal>
#include <sys/wait.h>
#include <unistd.h>

static std::string loopbackAddress(std::uint16_t port)
{
    return "127.0.0.1:" + std::to_string(port);
}

// Another process sends each packet back.
HOT_PATH("network: packet there and back, both sides polling", at_most(300, "us"))
{
    const std::uint16_t port = Lab::freePort();
    const int other = fork();
    std::array<std::byte, 254> buffer{};
    const std::unique_ptr<Transport> transport = TransportCreateUdp2(254, 32, 32);
    const auto receive = [&]
    {
        int length;
        while ((length = transport->receive(buffer)) < 0)
        {
        }
        return std::span(buffer).first(std::size_t(length));
    };
    if (other == 0)
    {
        transport->listen(loopbackAddress(port));
        for (;;)
            transport->send(receive());
    }
    transport->connect(loopbackAddress(port));
    while (transport->state() != TransportState::connected)
        transport->receive(buffer);

    std::size_t allocations = 0;
    for (auto _ : state)
    {
        const std::size_t before = countAllocations();
        transport->send(std::span(buffer).first(30));
        receive();
        allocations += countAllocations() - before;
    }
    if (allocations)
        state.SkipWithError("allocates memory");
    kill(other, SIGKILL);
    waitpid(other, nullptr, 0);
}

// As in each tick of a linked match.
HOT_PATH("network: poll eight connected links without traffic", at_most(20, "us"))
{
    const std::uint16_t port = Lab::freePort();
    std::array<Socket, 8> guests;
    std::vector<std::unique_ptr<NetGameLink>> links;
    for (std::size_t i = 0; i < guests.size(); ++i)
    {
        links.push_back(std::make_unique<NetGameLink>(TransportCreateUdp2(254, 32, 32)));
        links.back()->transport().listen(":" + std::to_string(port));
    }
    for (Socket& guest : guests)
    {
        std::array<std::byte, 8> request;
        BYTES_writeLittle<std::uint32_t>(&request[0], 1);
        BYTES_writeLittle<std::uint32_t>(&request[4], 1);
        guest = Socket(SocketKind::datagram);
        guest.sendTo(request, {kLoopbackHost, port});
    }
    for (const auto& link : links)
        while (link->transport().state() != TransportState::connected)
            link->receive();
    for (auto _ : state)
        for (const auto& link : links)
            benchmark::DoNotOptimize(link->receive());
}
