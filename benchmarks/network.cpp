#include "allocations.h"
#include "comm/core.h"
#include "comm/net/game_link.h"
#include "comm/net/sock.h"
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

// One frame of a linked match on both of two machines: they hand over their input, exchange it over the
// loopback device and take the frame that joins it.
HOT_PATH("network: one frame on two linked machines", at_most(40, "us"))
{
    NET_startup(); // its worker connects the transports
    const std::uint16_t port = Lab::freePort();
    std::array<Comm::Core, 2> cores;
    for (const bool isHost : {true, false})
    {
        Comm::Core& core = cores[isHost ? 0 : 1];
        core.setMode(Comm::Mode::peers);
        core.setCreator(isHost);
        core.start();
        auto transport = TransportCreateUdp2(254, 32, 32);
        isHost ? transport->listen(":" + std::to_string(port)) : transport->connect(loopbackAddress(port));
        core.links().adopt(0, std::move(transport));
        core.onWaiting = [&](const Comm::Waiting&)
        {
            for (Comm::Core& one : cores)
                one.tick();
            return true;
        };
    }
    while (!cores[0].poll())
        cores[1].links().completeLinks();
    while (!cores[1].poll())
        cores[0].tick();
    std::size_t allocations = 0;
    for (auto _ : state)
    {
        const std::size_t before = countAllocations();
        for (Comm::Core& core : cores)
            core.sendInput({});
        for (std::array<bool, 2> taken{}; !taken[0] || !taken[1];)
            for (std::size_t i = 0; i < cores.size(); ++i)
            {
                cores[i].tick();
                taken[i] = taken[i] || cores[i].takeFrame();
            }
        allocations += countAllocations() - before;
    }
    if (allocations)
        state.SkipWithError("allocates memory");
}
