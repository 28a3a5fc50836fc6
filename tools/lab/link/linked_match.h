// Whole linked matches: each machine is a process that runs the game without a picture, and somebody presses
// at random on it.
#pragma once

#include "lab/link/line.h"
#include "lab/link/lockstep.h"

#include <array>
#include <atomic>

namespace Lab
{

// Lies in memory that the machines share with the process that compares them.
struct LinkedMachineReport
{
    static constexpr int kStepsBetweenHashes = 30, kMostHashes = 4000, kMostDelays = 100'000;

    std::atomic<int> steps, hashCount, delayCount;
    std::atomic<bool> stop;                        // nothing more is to be learnt
    std::array<std::uint64_t, kMostHashes> hashes; // MATCH_hash after every 30 steps
    // From a press to the step that it is played in, in milliseconds, while the ball is in play.
    std::array<std::uint16_t, kMostDelays> delays;
    int stepsInPlay;
    double secondsInPlay;
    std::array<int, 2> goals;
    enum class Ending
    {
        none,      // not at all, or because of a fault
        leftEarly, // somebody has chosen to quit
        fullTime
    };
    Ending ending;
};

struct LinkedMatch
{
    std::string over = "udp";
    int machines = 2, mode = 2; // as Comm::Mode
    LineFaults faults;
    std::uint32_t seed = 1;
    int seconds = 600; // after which the machines are stopped
    std::vector<std::string> settings;
    bool quick = false;            // without a network, as fast as the processor can
    bool differentSettings = true; // the guests' own ones differ from the host's
};

struct LinkedMatchResult
{
    bool same = false; // all machines, from the first hash to the same ending
    LinkedMachineReport::Ending ending{};
    int firstDifference = -1; // the step at which it was noticed
    int steps = 0;
    std::array<int, 2> goals{};
    struct Machine
    {
        double stepsPerSecond;
        std::vector<double> delays; // sorted
    };
    std::vector<Machine> machines;
};

LinkedMatchResult playLinkedMatch(const LinkedMatch& match);
bool printLinkedMatch(const LinkedMatchResult& result); // returns whether all machines played the same

// Ends the process.
[[noreturn]] void runLinkedMachine(const LinkedMatch& match, int machine,
                                   std::vector<std::unique_ptr<Transport>> links,
                                   const std::string& saveFolder, LinkedMachineReport& report,
                                   Lockstep& lockstep);

} // namespace Lab
