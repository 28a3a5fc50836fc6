// The checks of lab league --check that need matches of their own.
#pragma once

#include "lab/league/figures.h"

namespace Lab
{

// Plays about three times as many matches as the league had, which are given with their fixtures.
// Prints every figure and fault, and returns whether all is as it should be.
bool checkLeague(std::span<const Fixture> fixtures, std::span<const MatchCounts> matches, int jobs,
                 const Expectations& expectations);

} // namespace Lab
