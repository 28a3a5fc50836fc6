#include "lab/link/own_network.h"

#include "lab/link/machines.h"
#include "system/threads.h"

#include <cstdlib>
#include <fstream>
#include <sched.h>
#include <unistd.h>

namespace
{

bool shell(const std::string& command)
{
    return std::system((command + " >/dev/null 2>&1").c_str()) == 0;
}

struct Cable
{
    std::atomic<int> machinesReady;
    std::atomic<bool> plugged, skipped;
};

// The cable's ends are made here and then given to the machines, each of which has a network of its own.
bool plugCable(const std::array<int, 2>& machines, Cable& cable)
{
    while (cable.machinesReady < 2)
        THREAD_sleep(1);
    return shell("ip link add cable0 type veth peer name cable1") &&
           shell("ip link set cable0 netns " + std::to_string(machines[0])) &&
           shell("ip link set cable1 netns " + std::to_string(machines[1]));
}

int runOnCable(int machine, Cable& cable, const std::function<int(int)>& run)
{
    if (unshare(CLONE_NEWNET) != 0)
        cable.skipped = true;
    ++cable.machinesReady;
    while (!cable.plugged && !cable.skipped)
        THREAD_sleep(1);
    const std::string device = "cable" + std::to_string(machine);
    const std::string address = "169.254.7." + std::to_string(machine + 1) + "/16";
    if (cable.skipped || !shell("ip link set lo up") || !shell("ip addr add " + address + " dev " + device) ||
        !shell("ip link set " + device + " up"))
        return 1;
    return run(machine);
}

} // namespace

bool Lab::enterOwnNetwork()
{
    const std::string user = std::to_string(geteuid()), group = std::to_string(getegid());
    if (unshare(CLONE_NEWUSER | CLONE_NEWNET) != 0)
        return false;
    std::ofstream("/proc/self/setgroups") << "deny";
    std::ofstream("/proc/self/uid_map") << "0 " + user + " 1";
    std::ofstream("/proc/self/gid_map") << "0 " + group + " 1";
    return geteuid() == 0 && shell("ip link set lo up");
}

Lab::Outcome Lab::runOnOwnNetwork(OwnNetwork kind, int seconds, const std::function<int(int machine)>& run)
{
    const Shared<Cable> cable;
    const int process = startProcess(
        [&]
        {
            cable->skipped = !enterOwnNetwork();
            if (cable->skipped)
                return 1;
            std::array<int, 2> machines;
            for (const int i : {0, 1})
                machines[i] = startProcess(
                    [&, i] { return kind == OwnNetwork::cable ? runOnCable(i, *cable, run) : run(i); });
            if (kind == OwnNetwork::cable)
                (plugCable(machines, *cable) ? cable->plugged : cable->skipped) = true;
            return finishProcesses({machines[0], machines[1]}, seconds, [] { THREAD_sleep(5); }) ? 0 : 1;
        });
    const bool good = finishProcesses({process}, seconds + 5, [] { THREAD_sleep(5); });
    if (!cable->skipped)
        return good ? Outcome::good : Outcome::bad;
    std::printf("  This system allows no networks of one's own, or lacks the program \"ip\".\n");
    return Outcome::skipped;
}
