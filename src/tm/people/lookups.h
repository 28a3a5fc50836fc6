// Reads facts about teams and players from the database.
#pragma once

#include "system/text.h"

#include <vector>

namespace TM
{

enum class TeamOrder
{
    asStored,
    byName
};
std::vector<int> leagueTeamLinks(int leagueId, TeamOrder order = TeamOrder::asStored);

System::VornString teamShortName(int teamId); // empty if there is no such team

int TMFE_homeStadiumOfTeam(int teamId); // the team's second ground if it has no first one

enum class PrestigeScale
{
    plain,
    timesTen
};
int teamPrestige(int teamId, PrestigeScale scale = PrestigeScale::plain); // 0 if there is no such team

// Returns the player's freshness before the match, 0 to 1. `place` is his place in the team sheet.
float playerFreshness(int side, int place);

} // namespace TM
