// Which teams the championship's screens list, and what a team plays next.
#pragma once

#include <vector>

namespace TM
{

struct FixtureInfo;

// The championship's finalists once they are known, otherwise all teams of the season; nothing without one.
std::vector<int> TMFE_participatingTeams();

// Fills the record with the team's next match in which people play. Friendlies don't count. Returns false
// when there is none.
bool TMFE_nextUnplayedFixtureOfTeam(FixtureInfo& info, int teamId);

} // namespace TM
