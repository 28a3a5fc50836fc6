// Which sides play the matches of a league.
#pragma once

#include "lab/league/counts.h"

namespace Lab
{

std::vector<int> sidesByRank(); // the sides' ids, the best first

void setSides(Fixture& fixture, int home, int away);
// Gives each match two different sides, which depend on its seed alone.
void drawSides(std::span<Fixture> fixtures);

} // namespace Lab
