// One run of the whole game, played by a restless player without a screen: match after match, until it has
// had so many or somebody has quit.
#pragma once

#include <atomic>
#include <string>
#include <vector>

namespace Lab
{

// Lies in memory that the run's process shares with the one that watches it.
struct SoakProgress
{
    std::atomic<int> frames, matches;
};

// Ends the process, with an exit code other than 0 if a match has no end or the memory in use grows.
[[noreturn]] void runSoakedGame(std::uint32_t seed, int matches, const std::string& saveFolder,
                                std::vector<std::string> settings, SoakProgress& progress);

} // namespace Lab
