// What the competition reads of the database's teams and players.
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

System::VornString teamShortName(int teamId); // empty when there is no such team

int TMFE_homeStadiumOfTeam(int teamId); // the second one for a team without a first

enum class PrestigeScale
{
    plain,
    timesTen
};
int teamPrestige(int teamId, PrestigeScale scale = PrestigeScale::plain); // 0 when there is no such team

// Returns how fresh a player comes to the match, 0..1, by his place in the team sheet.
float playerFreshness(int side, int place);

} // namespace TM
