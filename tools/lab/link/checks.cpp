// That packets arrive whole and in order over each kind of line, and in time over the first choice.

#include "lab/choice.h"
#include "lab/expect.h"
#include "lab/link/check.h"
#include "lab/link/traffic.h"

bool Lab::runLinkChecks(bool brief, const std::vector<std::string>& words)
{
    bool good = true;
    for (const LinkCheck* check : chooseByName(linkChecks(), &LinkCheck::name, words, NameMatch::part))
    {
        const Outcome outcome = check->run(brief);
        std::printf("%-90s %s\n", check->name.c_str(),
                    outcome == Outcome::good      ? "good"
                    : outcome == Outcome::skipped ? "SKIPPED"
                    : outcome == Outcome::tooLong ? "not in the brief form"
                                                  : "FAILS");
        std::fflush(stdout);
        good = good && outcome != Outcome::bad;
    }
    return good;
}

namespace
{

using Lab::Outcome;

const Lab::LinkCheck
    kWhole("packets of 1 to 253 bytes arrive once and in order over each kind of line",
           [](bool brief)
           {
               bool good = true;
               for (const Lab::LinkLineKind* kind : Lab::lineKinds())
                   for (std::uint32_t seed = 1; seed <= (brief ? 1 : 3); ++seed)
                   {
                       Lab::LineFaults faults = kind->checkFaults;
                       faults.seed = seed;
                       const auto line = kind->open(faults);
                       if (!line)
                           continue;
                       const auto result = exchangePackets(
                           *line, {.packets = brief ? 253 : 1000, .seconds = 120, .asMatch = false});
                       std::printf("  %-7s seed %u: %d and %d packets in %.1f s%s\n", kind->name.c_str(),
                                   seed, result.arrived[0], result.arrived[1], result.secondsTaken,
                                   result.complete ? "" : "  FAILS");
                       good = good && result.complete;
                   }
               return good ? Outcome::good : Outcome::bad;
           });

const Lab::LinkCheck
    kInTime("over udp, 100 packets a second arrive in time at 5 % loss and 80 ms there and back",
            [](bool brief)
            {
                const auto& kinds = Lab::lineKinds();
                const auto udp = std::ranges::find(kinds, "udp", &Lab::LinkLineKind::name);
                const auto line = (*udp)->open({.lost = 5, .delay = 40});
                const auto result =
                    exchangePackets(*line, {.packets = brief ? 200 : 2000, .size = 30, .perSecond = 100});
                bool good = result.complete;
                if (good && !brief)
                {
                    good = Lab::expectWithin("  one way, median, ms",
                                             float(Lab::quantile(result.milliseconds, 0.5)), 40, 70) &&
                           good;
                    good = Lab::expectWithin("  one way, 99 of 100, ms",
                                             float(Lab::quantile(result.milliseconds, 0.99)), 40, 250) &&
                           good;
                }
                return good ? Outcome::good : Outcome::bad;
            });

} // namespace
