// Makes the user's next fixture of a competition the coming match.
#pragma once

#include "tm/season/fixture.h"

namespace TM
{

// Sets the teams, the ground, the rules and what the commentary wants to know. False, and nothing happens,
// without a next match, or when one of its sides has fewer than eleven men.
bool prepareCompetitionMatch();

void setRoundOptions(const FixtureInfo& fixture); // OPTIONS/COMPTYPE and its like
int competitionTypeOf(const FixtureInfo& fixture);
int roundTypeOf(const FixtureInfo& fixture);

} // namespace TM
