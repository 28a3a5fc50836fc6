// Whether a game on the local network is found, joined, left and followed by another one, as the menus do it.

#include "comm/control.h"
#include "comm/lan_game.h"
#include "comm/linked_game.h"
#include "comm/net/sock.h"
#include "lab/link/machines.h"
#include "lab/link/own_network.h"
#include "system/periodic.h"
#include "system/threads.h"
#include "system/timer.h"

namespace
{

using Lab::OwnNetwork;

struct Evening
{
    std::array<std::atomic<int>, 2> gamesJoined; // by each machine
    std::array<int, 2> millisecondsToFind;
    std::atomic<bool> fullListSeen;
};

template<class Condition>
void playUntil(Condition condition)
{
    for (; !condition(); THREAD_sleep(5))
    {
        SYNCTASK_run();
        COMM_control(COMM_MSG_POLL);
        LANGAME_update();
    }
}

bool areBothListed(std::string_view host, std::string_view guest)
{
    const std::vector<LanMachine> machines = LANGAME_getMachines();
    return machines.size() == 2 && machines[0].name == host && machines[1].name == guest &&
           !machines[1].address.empty();
}

// The first game's name is too long, and holds signs that mean something in an advertisement.
constexpr std::string_view kNames[] = {"Tea: at; the long garden", "Second half"},
                           kListedNames[] = {"Tea  at  the lon", "Second half"};

int hostGames(Evening& evening)
{
    LANGAME_setMachineName("Upstairs");
    for (int game = 0; game < 2; ++game)
    {
        LANGAME_host(kNames[game]);
        playUntil([&] { return areBothListed("Upstairs", "Downstairs") && evening.gamesJoined[1] > game; });
        if (game == 0)
            playUntil([&] { return evening.fullListSeen.load(); });
        evening.gamesJoined[0] = game + 1;
        if (game == 0)
            COMM_control(COMM_MSG_STOP); // the guest loses the link
    }
    playUntil([&] { return !COMM_control(COMM_MSG_ISCONNECTED); });
    LANGAME_withdraw();
    return 0;
}

int joinGames(Evening& evening)
{
    LANGAME_setMachineName("Downstairs");
    int lost = 0;
    COMM_setCallback(COMM_CB_MACHINELOST, [&](CommEvent, int) { return ++lost; });
    for (int game = 0; game < 2; ++game)
    {
        const NetTick start = NetNow();
        LanGame found;
        playUntil(
            [&]
            {
                for (const LanGame& one : LANGAME_list())
                    if (one.name == kListedNames[game])
                        found = one;
                return !found.address.empty() && !found.version.empty();
            });
        evening.millisecondsToFind[game] = int(NetNow() - start);
        if (found.machines != 1 || LANGAME_join("Another", found.address) != LanJoin::notFound ||
            LANGAME_join(found.name, found.address) != LanJoin::begun)
            return 1;
        playUntil([] { return areBothListed("Upstairs", "Downstairs"); });
        for (int visit = 0; game == 1 && visit < SysComm::kSlots; ++visit) // the host lets it in each time
        {
            COMM_control(COMM_MSG_STOP);
            playUntil([&] { return LANGAME_join(found.name, found.address) == LanJoin::begun; });
            playUntil([] { return COMM_control(COMM_MSG_ISCONNECTED) != 0; });
        }
        playUntil([] { return areBothListed("Upstairs", "Downstairs"); });
        evening.gamesJoined[1] = game + 1;
        if (game == 1)
            break;
        playUntil([] { return LANGAME_list().size() == 1 && LANGAME_list()[0].machines == 2; });
        evening.fullListSeen = true;
        playUntil([&] { return lost == 1; });
        NET_shutdown(); // the network is also shut down when a player leaves the lobby
    }
    COMM_control(COMM_MSG_STOP);
    return lost == 1 ? 0 : 1;
}

Lab::Outcome checkLanGames(OwnNetwork network, bool brief)
{
    const Lab::Shared<Evening> evening;
    const Lab::Outcome outcome =
        Lab::runOnOwnNetwork(network, 30,
                             [&](int machine)
                             {
                                 TIMER_init();
                                 return machine ? joinGames(*evening) : hostGames(*evening);
                             });
    if (outcome != Lab::Outcome::good)
        return outcome;
    const auto [first, second] = evening->millisecondsToFind;
    std::printf("  found after %d ms, and the next one after %d ms\n", first, second);
    return brief || std::max(first, second) <= 2000 ? Lab::Outcome::good : Lab::Outcome::bad;
}

const Lab::LinkCheck kCable("a game on the network is joined and lost, and the next one found",
                            [](bool brief) { return checkLanGames(OwnNetwork::cable, brief); });
const Lab::LinkCheck kAlone("the same by two programs on one machine",
                            [](bool brief) { return checkLanGames(OwnNetwork::loopback, brief); });

} // namespace
