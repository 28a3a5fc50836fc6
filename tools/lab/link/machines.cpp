#include "lab/link/machines.h"

#include "comm/net/sock.h"
#include "platform/clock.h"

#include <csignal>
#include <random>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

int Lab::startProcess(const std::function<int()>& run)
{
    std::fflush(stdout);
    const int process = fork();
    if (process != 0)
        return process;
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    const int result = run();
    std::fflush(stdout);
    _exit(result);
}

bool Lab::finishProcesses(std::vector<int> processes, int seconds, const std::function<void()>& meanwhile)
{
    const std::uint64_t end = PLATFORM_nanoseconds() + std::uint64_t(seconds) * 1'000'000'000;
    bool good = !std::ranges::any_of(processes, [](int process) { return process < 0; });
    std::erase_if(processes, [](int process) { return process < 0; });
    while (!processes.empty())
    {
        meanwhile();
        if (PLATFORM_nanoseconds() > end)
            for (const int process : processes)
                kill(process, SIGKILL);
        std::erase_if(processes,
                      [&](int process)
                      {
                          int status = 0;
                          if (waitpid(process, &status, WNOHANG) != process)
                              return false;
                          good = good && status == 0;
                          return true;
                      });
    }
    return good;
}

bool Lab::runMachines(LinkLine& line, int seconds, const std::function<int()>& host,
                      const std::function<int()>& guest)
{
    const auto start = [](const std::function<int()>& machine)
    {
        return startProcess(
            [&]
            {
                NET_startup();
                const int result = machine();
                NET_shutdown();
                return result;
            });
    };
    return finishProcesses({start(host), start(guest)}, seconds, [&] { line.carry(5); });
}

std::uint16_t Lab::freePort()
{
    constexpr std::uint16_t kFirst = 10'000, kEnd = 32'000; // below those that the system gives out
    std::random_device random;
    for (;;)
    {
        const SocketAddress address{0, std::uint16_t(kFirst + random() % (kEnd - kFirst))};
        if (Socket(SocketKind::stream).bind(address) == 0 && Socket(SocketKind::datagram).bind(address) == 0)
            return address.port;
    }
}
