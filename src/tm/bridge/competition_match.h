// Makes the user's next fixture of a competition the coming match.
#pragma once

#include "tm/season/fixture.h"

namespace TM
{

// Sets the teams, the ground, the rules and what the commentary wants to know. Nothing happens without a next
// match.
void prepareCompetitionMatch();

void setRoundOptions(const FixtureInfo& fixture); // OPTIONS/COMPTYPE and its like
int competitionTypeOf(const FixtureInfo& fixture);
int roundTypeOf(const FixtureInfo& fixture);

} // namespace TM
