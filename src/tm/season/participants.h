// The teams that the championship's screens list, and a team's next match.
#pragma once

#include <vector>

namespace TM
{

struct FixtureInfo;

// Returns the championship's finalists if they are known, otherwise all teams of the season. Empty if there
// is no season.
std::vector<int> TMFE_participatingTeams();

// Fills `info` with the team's next match in which people play, ignoring friendlies. Returns false if there
// is none.
bool TMFE_nextUnplayedFixtureOfTeam(FixtureInfo& info, int teamId);

} // namespace TM
