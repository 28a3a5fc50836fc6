// A team's line-up, tactics and takers as the database holds them. What is written here counts from the next
// match on, and is saved with the squads.
#pragma once

#include "gui/team_sheet/team_info.h"

namespace GUI
{

FE_Tactics FE_storedTactics(int teamId); // all 0 for an unknown team
// A new formation also gives the starters its positions, each near the one that he prefers.
void FE_storeTactics(int teamId, const FE_Tactics& tactics);

std::optional<FE_KickTakers> FE_storedTakers(int teamId); // nothing for an unknown team
void FE_storeTaker(int teamId, std::size_t role, int playerId);

std::optional<int> FE_storedPosition(int teamId, int playerId); // nothing for a player of another team
void FE_storePosition(int teamId, int playerId, int position);

// Two players of different teams take each other's place, with all that the place involves: position, number,
// kicks and captaincy. Both must be in the squads that are named.
void FE_tradePlayers(int team, int player, int otherTeam, int otherPlayer);

// Call it after changes that should last. The next save writes the squads, or during a competition, which has
// squads of its own, the competition. The coming match's team sheets are built again.
void FE_markSquadsChanged();

} // namespace GUI
