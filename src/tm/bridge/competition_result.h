// Enters the result of a match that people have played into its competition.
#pragma once

#include <array>

namespace TM
{

void returnToCompetition();

// Returns the score that counts for tables, statistics and profiles if this side has given a match up.
std::array<int, 2> goalsAfterForfeit(int loser);

} // namespace TM
