/*
 * Runs a test function in several processes inside a network namespace. A first process enters
 * that namespace, so that the caller keeps its own network, and then starts the machines. With
 * loopback they share the namespace; with cables each moves on to another one and waits until the
 * first process has handed it the end of a cable. The flags in Cables carry this handshake and
 * also tell the caller whether the test was skipped.
 */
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

struct Cables
{
    std::atomic<int> machinesReady;
    std::atomic<bool> plugged, skipped;
};

// A bridge joins the cables. Their ends are made here and then given to the machines, each of which has a
// network of its own.
bool plugCables(const std::vector<int>& machines, Cables& cables)
{
    // A cable goes to the network that a process is in at that moment, so each machine must have
    // left the common one first.
    while (cables.machinesReady < int(machines.size()))
        THREAD_sleep(1);
    bool good = shell("ip link add bridge type bridge") && shell("ip link set bridge up");
    for (std::size_t i = 0; i < machines.size(); ++i)
    {
        const std::string cable = "cable" + std::to_string(i), socket = "socket" + std::to_string(i);
        good = good && shell("ip link add " + cable + " type veth peer name " + socket) &&
               shell("ip link set " + socket + " master bridge up") &&
               shell("ip link set " + cable + " netns " + std::to_string(machines[i]));
    }
    return good;
}

int runOnCable(int machine, Cables& cables, const std::function<int(int)>& run)
{
    // A machine that fails still counts as ready, because plugCables waits for all of them.
    if (unshare(CLONE_NEWNET) != 0)
        cables.skipped = true;
    ++cables.machinesReady;
    while (!cables.plugged && !cables.skipped)
        THREAD_sleep(1);
    const std::string device = "cable" + std::to_string(machine);
    const std::string address = "169.254.7." + std::to_string(machine + 1) + "/16";
    if (cables.skipped || !shell("ip link set lo up") ||
        !shell("ip addr add " + address + " dev " + device) || !shell("ip link set " + device + " up"))
        return 1;
    return run(machine);
}

} // namespace

bool Lab::enterOwnNetwork()
{
    // The ids are read before unshare, as the new user namespace shows a substitute id until its
    // maps are written.
    const std::string user = std::to_string(geteuid()), group = std::to_string(getegid());
    if (unshare(CLONE_NEWUSER | CLONE_NEWNET) != 0)
        return false;
    // Without privileges the kernel takes a gid_map only after setgroups is denied. User 1000
    // writes "0 1000 1" to uid_map and becomes user 0 inside.
    std::ofstream("/proc/self/setgroups") << "deny";
    std::ofstream("/proc/self/uid_map") << "0 " + user + " 1";
    std::ofstream("/proc/self/gid_map") << "0 " + group + " 1";
    return geteuid() == 0 && shell("ip link set lo up");
}

Lab::Outcome Lab::runOnOwnNetwork(OwnNetwork kind, int seconds, const std::function<int(int machine)>& run,
                                  int machines)
{
    const Shared<Cables> cables;
    const int process = startProcess(
        [&]
        {
            cables->skipped = !enterOwnNetwork();
            if (cables->skipped)
                return 1;
            std::vector<int> processes;
            for (int i = 0; i < machines; ++i)
                processes.push_back(startProcess(
                    [&, i] { return kind == OwnNetwork::cable ? runOnCable(i, *cables, run) : run(i); }));
            // Either flag ends the machines' wait in runOnCable, so one is set whether or not the
            // plugging worked.
            if (kind == OwnNetwork::cable)
                (plugCables(processes, *cables) ? cables->plugged : cables->skipped) = true;
            return finishProcesses(processes, seconds, [] { THREAD_sleep(5); }) ? 0 : 1;
        });
    // Five seconds more let the inner process end its own machines first when time runs out.
    const bool good = finishProcesses({process}, seconds + 5, [] { THREAD_sleep(5); });
    if (!cables->skipped)
        return good ? Outcome::good : Outcome::bad;
    std::printf("  This system allows no networks of one's own, or lacks the program \"ip\".\n");
    return Outcome::skipped;
}
