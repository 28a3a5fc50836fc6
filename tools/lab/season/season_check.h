// What must be true of every competition, over many of them.
#pragma once

#include <cstdint>
#include <vector>

namespace Lab
{

std::vector<int> strongestTeams(std::size_t count); // national sides, the best first
int customWinner(); // of a tournament that is over: of its final, or the leader of its league

// Prints each figure with its limits. Returns false if one fails.
bool checkSeasons(int championships, std::uint32_t firstSeed);

} // namespace Lab
