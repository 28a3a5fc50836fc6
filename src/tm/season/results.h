// The results of matches that nobody plays, and who has won those that somebody did.
#pragma once

#include "tm/season/fixture.h"

namespace TM
{

// Draws a score from the attack and defence of both teams, and decides a draw by the kind of tie. In a second
// leg the goals of the first must be there already.
void simulateResult(Fixture& fixture);

// Sets the winner from the score.
void setWinner(Fixture& fixture);

} // namespace TM
