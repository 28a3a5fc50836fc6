// Whether a guest gets one link, and only one, from a host that waits for up to eight.

#include "comm/net/transport_factory.h"
#include "lab/link/check.h"
#include "lab/link/machines.h"

namespace
{

struct Join
{
    std::atomic<bool> hostListens, guestConnected;
    std::atomic<int> links; // at the host
};

int runHost(const Lab::LinkLine& line, Join& join)
{
    std::array<ZeZeza, 8> slots;
    std::vector<std::unique_ptr<Transport>> links;
    const auto collectLinks = [&]
    {
        for (ZeZeza& slot : slots)
            if (auto link = slot.complete())
                links.push_back(std::move(link));
    };
    for (ZeZeza& slot : slots)
        slot.connect(ZeZeza::Role::listen, line.hostAddress());
    join.hostListens = true;
    while (!join.guestConnected)
    {
        collectLinks();
        THREAD_sleep(10);
    }
    THREAD_sleep(300); // for requests that are still under way
    collectLinks();
    join.links = int(links.size());
    return links.size() == 1 && links[0]->state() == TransportState::connected ? 0 : 1;
}

int runGuest(const Lab::LinkLine& line, Join& join)
{
    while (!join.hostListens)
        THREAD_sleep(1);
    ZeZeza slot;
    slot.connect(ZeZeza::Role::connect, line.guestAddress());
    std::unique_ptr<Transport> link;
    while (!(link = slot.complete()))
        THREAD_sleep(10);
    join.guestConnected = true;
    while (!join.links)
        THREAD_sleep(10);
    return 0;
}

const Lab::LinkCheck
    kJoin("a guest who joins a host with eight listening slots gets one link, though 20 % is lost",
          [](bool brief)
          {
              const auto udp = std::ranges::find(Lab::lineKinds(), "udp", &Lab::LinkLineKind::name);
              const int joins = brief ? 5 : 50;
              constexpr int kAtOnce = 10;
              int good = 0;
              for (int first = 0; first < joins; first += kAtOnce)
              {
                  std::vector<int> processes;
                  for (int i = first; i < std::min(first + kAtOnce, joins); ++i)
                      processes.push_back(Lab::startProcess(
                          [&]
                          {
                              const auto line = (*udp)->open({.lost = 20,
                                                              .doubled = 10,
                                                              .overtaken = 10,
                                                              .delay = 20,
                                                              .seed = std::uint32_t(i + 1)});
                              const Lab::Shared<Join> join;
                              const bool joined = runMachines(
                                  *line, 60, [&] { return runHost(*line, *join); },
                                  [&] { return runGuest(*line, *join); });
                              if (!joined)
                                  std::printf("  seed %d: %d links\n", i + 1, int(join->links));
                              return joined ? 0 : 1;
                          }));
                  for (const int process : processes)
                      good += Lab::finishProcesses({process}, 70, [] { THREAD_sleep(5); });
              }
              std::printf("  %d of %d times\n", good, joins);
              return good == joins ? Lab::Outcome::good : Lab::Outcome::bad;
          });

} // namespace
