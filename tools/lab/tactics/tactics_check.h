// Measures how the two teams move over the open play of whole matches.
#pragma once

#include "lab/match/headless_match.h"

namespace Lab
{

// Plays that many matches from this seed on, prints the figures, and returns whether all are within limits.
bool checkTactics(HeadlessMatch& headless, std::uint32_t firstSeed, int matches);

} // namespace Lab
