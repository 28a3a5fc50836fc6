// Fills the definition of a competition that begins: its teams, its scripts, and the seeds of its random
// numbers.
#pragma once

#include "tm/control/definition.h"

#include <span>

namespace TM
{

// `teams` are those that people play; for a single match, its two sides.
void buildDefinition(TmControlImpl& definition, int number, std::span<const int> teams);

void newSeeds(TmControlImpl& definition); // draws new seeds and applies them
// Called before a season is built from the definition: restarts the random numbers.
void prepareSeason(TmControlImpl& definition);

} // namespace TM
