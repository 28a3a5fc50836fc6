// That linked machines play the same match, in time, whatever happens to one of them.

#include "lab/expect.h"
#include "lab/link/check.h"
#include "lab/link/linked_match.h"
#include "lab/link/traffic.h"

namespace
{

using namespace Lab;

Outcome outcomeOf(bool good)
{
    return good ? Outcome::good : Outcome::bad;
}

const LinkCheck kSame("linked machines with different settings play the same match to its end",
                      [](bool brief)
                      {
                          // Only the last machine draws every step. The buttons that are clicked in this
                          // match (its seed) must be the same on both.
                          LinkedMatch match{.seed = 5,
                                            .settings = {"HALF_SECONDS=5"},
                                            .lastSettings = {"RENDER_EVERY_AI_FRAME=1"},
                                            .quick = true};
                          bool good = printLinkedMatch(playLinkedMatch(match));
                          match.lastSettings.clear();
                          match.quick = false;
                          match.faults = {.lost = 1, .delay = 3, .jitter = 2};
                          match.stepsInPlay = brief ? 100 : 0;
                          for (match.machines = 2; match.machines <= (brief ? 2 : 4); match.machines += 2)
                              good = printLinkedMatch(playLinkedMatch(match)) && good;
                          return outcomeOf(good);
                      });

struct Pace
{
    const char* name;
    LinkedMatch match;
    float stepsPerSecond, median, slowest; // the delay from press to step in milliseconds
};

bool isInTime(const Pace& pace, const LinkedMatchResult& result)
{
    bool good = result.same && result.finished;
    for (std::size_t machine = 0; machine < result.machines.size(); ++machine)
    {
        const auto& [stepsPerSecond, delays] = result.machines[machine];
        if (delays.empty())
            return false;
        std::printf("  %s, machine %zu\n", pace.name, machine);
        good = expectWithin("    steps a second", float(stepsPerSecond), pace.stepsPerSecond, 51) && good;
        good = expectWithin("    press to step, median, ms", float(quantile(delays, 0.5)), 0, pace.median) &&
               good;
        good = expectWithin("    press to step, 99 of 100, ms", float(quantile(delays, 0.99)), 0,
                            pace.slowest) &&
               good;
    }
    return good;
}

LinkedMatch matchOver(LineFaults faults, int mode = 2)
{
    return {.mode = mode, .faults = faults, .stepsInPlay = 1200, .settings = {"HALF_SECONDS=120"}};
}

const LinkCheck
    kInTime("what people press on linked machines is played in time",
            [](bool brief)
            {
                if (brief)
                    return Outcome::tooLong;
                // With slow pictures, a press waits for the next picture on average for half of one, and its
                // step is played in the one after that.
                std::array<Pace, 8> paces = {
                    {{"cable", matchOver({.delay = 1}), 49, 60, 100},
                     {"one slow machine", matchOver({.delay = 1}), 49, 75, 100},
                     {"wireless", matchOver({.lost = 1, .delay = 8, .jitter = 5}), 48, 100, 160},
                     {"direct", matchOver({.delay = 40}), 49, 130, 200},
                     {"direct between peers", matchOver({.lost = 2, .delay = 40}, 3), 48, 120, 250},
                     {"modem", matchOver({.delay = 50, .baud = 33'600}, 1), 48, 130, 200},
                     {"ten pictures a second", matchOver({.delay = 1}), 47, 300, 500},
                     {"ten pictures a second, peers", matchOver({.delay = 1}, 3), 47, 300, 500}}};
                paces[1].match.slowMachine = 1;
                for (const int i : {6, 7})
                {
                    paces[i].match.slowMachine = 1;
                    paces[i].match.slowPicture = 95;
                }
                paces[5].match.over = "modem";
                paces[5].match.keyboardsOnly = true;
                bool good = true;
                for (const Pace& pace : paces)
                    good = isInTime(pace, playLinkedMatch(pace.match)) && good;
                return outcomeOf(good);
            });

LinkedMatchResult playWith(Incident incident, int machines)
{
    LinkedMatch match = matchOver({.delay = 1});
    match.incident = incident;
    match.machines = machines;
    match.stepsInPlay = 700;
    return playLinkedMatch(match);
}

const LinkCheck kStandstill(
    "a machine that stands still for 3 s plays on and soon has its old delay",
    [](bool brief)
    {
        if (brief)
            return Outcome::tooLong;
        return outcomeOf(isInTime({.name = "afterwards", .stepsPerSecond = 40, .median = 60, .slowest = 100},
                                  playWith(Incident::standsStill, 2)));
    });

const LinkCheck
    kVersion("another version of the game is refused on both sides, and two others play without it",
             [](bool brief)
             {
                 LinkedMatch match{.seconds = 60, .lastSettings = {"NET_VERSION=other"}};
                 if (playLinkedMatch(match).refused != 2)
                     return Outcome::bad;
                 if (brief)
                     return Outcome::good;
                 match.machines = 3;
                 match.stepsInPlay = 100;
                 const LinkedMatchResult result = playLinkedMatch(match);
                 return outcomeOf(printLinkedMatch(result) && result.refused == 1);
             });

const LinkCheck kKilled("a guest that is killed is missed within 5 s, and the others play on",
                        [](bool brief)
                        {
                            if (brief)
                                return Outcome::tooLong;
                            const LinkedMatchResult result = playWith(Incident::isKilled, 3);
                            return outcomeOf(
                                printLinkedMatch(result) &&
                                expectWithin("  the others wait, s", float(result.longestStall), 3, 5.5f));
                        });

const LinkCheck kDifference("one random number too many on one machine is noticed within 3 s",
                            [](bool brief)
                            {
                                if (brief)
                                    return Outcome::tooLong;
                                const LinkedMatchResult result = playWith(Incident::drawsRandomNumber, 2);
                                return outcomeOf(expectWithin("  steps until it is noticed",
                                                              float(result.stepsUntilNoticed), 1, 150));
                            });

} // namespace
