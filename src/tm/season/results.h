// Simulates the results of matches, and determines who has won.
#pragma once

#include "tm/season/fixture.h"

namespace TM
{

// Draws a score from both teams' attack and defence. A draw is decided by the rules of the tie. For a second
// leg, the fixture must already contain the goals of the first.
void simulateResult(Fixture& fixture);

// Sets fixture.winner from the score.
void setWinner(Fixture& fixture);

} // namespace TM
