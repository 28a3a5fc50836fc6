// Makes the user's next fixture of a competition the coming match.
#pragma once

#include "tm/season/fixture.h"

namespace TM
{

// Sets the teams, the ground, the rules and the facts that the commentary mentions. Returns false and changes
// nothing if there is no next match, or if one of its sides has fewer than eleven players.
bool prepareCompetitionMatch();

// Sets OPTIONS/COMPTYPE and the other settings that describe the round.
void setRoundOptions(const FixtureInfo& fixture);
int competitionTypeOf(const FixtureInfo& fixture);
int roundTypeOf(const FixtureInfo& fixture);

} // namespace TM
