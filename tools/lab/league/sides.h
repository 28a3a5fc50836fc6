// Which sides play a match of lab league or lab setplay.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace Lab
{

std::vector<int> sidesByRank(); // the sides' ids, the best first

// Both add to the settings of a match.
void setSides(std::vector<std::string>& settings, int home, int away);
// Draws two different sides, which depend on the seed alone.
void drawSides(std::vector<std::string>& settings, std::span<const int> sides, std::uint32_t seed);

} // namespace Lab
