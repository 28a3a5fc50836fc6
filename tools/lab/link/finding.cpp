// Whether machines find each other without a server.

#include "comm/net/address.h"
#include "comm/net/transport_factory.h"
#include "lab/link/machines.h"
#include "lab/link/own_network.h"

#include <csignal>

namespace
{

constexpr std::string_view kGame = "VORN";

using Lab::OwnNetwork;

struct Meeting
{
    std::atomic<int> arrivals;
    std::atomic<bool> seen; // the program that is going to be killed
    std::array<int, 2> millisecondsToFind;
    int millisecondsToWithdraw, millisecondsToExpire;

    // Returns when both machines have come to this point.
    void meet(int point)
    {
        ++arrivals;
        while (arrivals < 2 * point)
            THREAD_sleep(1);
    }
};

std::string nameOf(int machine)
{
    return machine ? "guest" : "host";
}

bool sees(LanNameService& service, std::string_view kind)
{
    return std::ranges::count(service.list(kGame, "UDP"), kind, &LanNameService::Item::kind) > 0;
}

template<class Condition>
int millisecondsUntil(Condition condition)
{
    const NetTick start = NetNow();
    while (!condition())
        THREAD_sleep(1);
    return int(NetNow() - start);
}

// A program that announces itself until it is killed.
int announceForEver()
{
    NET_startup();
    const auto service = LanNameService::share();
    if (service)
        service->registerName(kGame, "killed", "UDP:~1:3658", 2);
    THREAD_sleep(60'000);
    return 1;
}

int findEachOther(int machine, Meeting& meeting)
{
    const int killed = machine == 0 ? Lab::startProcess(announceForEver) : -1;
    NET_startup();
    const auto service = LanNameService::share();
    if (!service)
        return 1;
    const std::string own = nameOf(machine), other = nameOf(1 - machine);
    service->registerName(kGame, own, "UDP:~1:3658");
    meeting.millisecondsToFind[machine] = millisecondsUntil([&] { return sees(*service, other); });
    meeting.meet(1);

    if (machine == 0)
    {
        service->unregister(kGame, own);
        while (!meeting.seen)
            THREAD_sleep(1);
        kill(killed, SIGKILL);
    }
    else
    {
        meeting.millisecondsToWithdraw = millisecondsUntil([&] { return !sees(*service, other); });
        millisecondsUntil([&] { return sees(*service, "killed"); });
        meeting.seen = true;
        meeting.millisecondsToExpire = millisecondsUntil([&] { return !sees(*service, "killed"); });
    }
    meeting.meet(2);

    // One of them listens and the other connects.
    ZeZeza factory;
    const bool refusesNothing = !factory.connect(ZeZeza::Role::find, ""); // by which nobody could be found
    factory.connect(ZeZeza::Role::find, ":3658");
    std::unique_ptr<Transport> transport;
    millisecondsUntil([&] { return (transport = factory.complete()) != nullptr; });
    const bool connected = transport && transport->state() == TransportState::connected;
    meeting.meet(3); // whoever returns first closes the connection
    return connected && refusesNothing ? 0 : 1;
}

Lab::Outcome checkFinding(OwnNetwork network, bool brief)
{
    const Lab::Shared<Meeting> meeting;
    const Lab::Outcome outcome =
        Lab::runOnOwnNetwork(network, 30, [&](int machine) { return findEachOther(machine, *meeting); });
    if (outcome != Lab::Outcome::good)
        return outcome;
    const auto [first, second] = meeting->millisecondsToFind;
    std::printf("  found after %d and %d ms; withdrawn after %d ms; killed and forgotten after %d ms\n",
                first, second, meeting->millisecondsToWithdraw, meeting->millisecondsToExpire);
    const bool inTime = std::max(first, second) <= 2000 && meeting->millisecondsToWithdraw <= 500 &&
                        meeting->millisecondsToExpire >= 1000 && meeting->millisecondsToExpire <= 6000;
    return brief || inTime ? Lab::Outcome::good : Lab::Outcome::bad;
}

const Lab::LinkCheck kCable("two machines on one cable find each other in 2 s, and forget who has left",
                            [](bool brief) { return checkFinding(OwnNetwork::cable, brief); });
const Lab::LinkCheck kAlone("so do two programs on a machine without a network",
                            [](bool brief) { return checkFinding(OwnNetwork::loopback, brief); });

} // namespace

bool Lab::showFinding()
{
    const Shared<Meeting> meeting;
    return runOnOwnNetwork(OwnNetwork::cable, 10,
                           [&](int machine)
                           {
                               NET_startup();
                               const auto service = LanNameService::share();
                               if (!service)
                                   return 1;
                               service->registerName(kGame, nameOf(machine), "UDP:~1:3658\tTCP:~1:3658");
                               millisecondsUntil([&] { return sees(*service, nameOf(1 - machine)); });
                               meeting->meet(1);
                               if (machine == 1)
                                   THREAD_sleep(100); // after the first machine's table
                               std::printf("The %s at %s sees\n", nameOf(machine).c_str(),
                                           NetAddrText(NetAddrLocal()).c_str());
                               for (const LanNameService::Item& item : service->list(kGame, {}, true))
                                   std::printf("    %-8s %s\n", item.kind.c_str(), item.text.c_str());
                               std::fflush(stdout);
                               meeting->meet(2);
                               return 0;
                           }) == Outcome::good;
}
