// Fills the definition of a competition that starts: who plays, which scripts describe it, and the seeds of
// its random numbers.
#pragma once

#include "tm/control/definition.h"

#include <span>

namespace TM
{

// The teams are those that people play, or the two sides of a match without a season.
void buildDefinition(TmControlImpl& definition, int number, std::span<const int> teams);

void newSeeds(TmControlImpl& definition); // draws them, and seeds the competition's random numbers
// Before each season that is built from the definition: the random numbers begin anew.
void prepareSeason(TmControlImpl& definition);

} // namespace TM
