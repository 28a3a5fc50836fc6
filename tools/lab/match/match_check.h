// Plays whole matches and checks that they go as the laws of the game say.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace Lab
{

// Plays `count` seeds from `firstSeed` on, each with the tie mode seed % 4: once with empty hooks and once
// with the slow presentation. Prints the figures and every fault. From 40 seeds on it also demands every kind
// of restart, an offside and a plausible share of scored shoot-out kicks.
bool checkMatches(const std::vector<std::string>& settings, std::uint32_t firstSeed, int count);

} // namespace Lab
