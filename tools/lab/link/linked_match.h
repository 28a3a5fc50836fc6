// Whole linked matches: each machine is a process that runs the game without a picture, and somebody presses
// at random on it.
#pragma once

#include "lab/link/line.h"
#include "lab/link/lockstep.h"

#include <array>
#include <atomic>

namespace Lab
{

// What happens to the last machine in the middle of a match.
enum class Incident
{
    none,
    standsStill, // for three seconds
    isKilled,
    drawsRandomNumber // one more than the others, so that it plays another match from then on
};

// Lies in memory that the machines share with the process that compares them.
struct LinkedMachineReport
{
    static constexpr int kStepsBetweenHashes = 30, kMostHashes = 4000, kMostDelays = 100'000;

    std::atomic<int> steps, hashCount, delayCount;
    std::atomic<bool> stop;                        // nothing more is to be learnt
    std::array<std::uint64_t, kMostHashes> hashes; // MATCH_hash after every 30 steps
    // From a press to the step that it is played in, in milliseconds, while the ball is in play.
    std::array<std::uint16_t, kMostDelays> delays;
    std::atomic<int> stepsInPlay;
    double secondsInPlay;
    std::array<int, 2> goals;
    bool refused;                                     // because the others run another version
    bool finished;                                    // the match, or as much of it as was asked for
    std::atomic<int> incidentStep, differenceNoticed; // at which step
    double longestStall;                              // seconds between two steps, from the incident on
};

struct LinkedMatch
{
    std::string over = "udp";
    int machines = 2, mode = 2; // as Comm::Mode
    LineFaults faults;
    std::uint32_t seed = 1;
    int seconds = 900;    // after which the machines are stopped
    int stepsInPlay = 0;  // after so many the match is left; 0 plays it to its end
    int slowMachine = -1; // shows a picture every `slowPicture` milliseconds
    int slowPicture = 40;
    Incident incident = Incident::none;
    std::vector<std::string> settings;
    std::vector<std::string> lastSettings; // of the last machine, besides those
    bool keyboardsOnly = false;            // their input takes less of a slow line than that of pads
    bool quick = false;                    // without a network, as fast as the processor can
    bool differentSettings = true;         // the guests' own ones differ from the host's
};

struct LinkedMatchResult
{
    int refused = 0;                     // machines that were turned away before the match
    bool finished = false, same = false; // all others, from the first hash to the last
    int firstDifference = -1;            // the step at which it was noticed
    int steps = 0;
    std::array<int, 2> goals{};
    struct Machine
    {
        double stepsPerSecond;
        std::vector<double> delays; // sorted
    };
    std::vector<Machine> machines;
    double longestStall = 0;    // of the host, from the incident on, in seconds
    int stepsUntilNoticed = -1; // from the incident until the host knew that the matches differ
};

LinkedMatchResult playLinkedMatch(const LinkedMatch& match);
bool printLinkedMatch(const LinkedMatchResult& result); // returns whether all machines played the same

// Ends the process.
[[noreturn]] void runLinkedMachine(const LinkedMatch& match, int machine,
                                   std::vector<std::unique_ptr<Transport>> links,
                                   const std::string& saveFolder, LinkedMachineReport& report,
                                   Lockstep& lockstep);

} // namespace Lab
