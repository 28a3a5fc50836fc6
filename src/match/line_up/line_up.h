// Who of a team plays where, who comes on and who leaves the pitch. Players are named by their database ids.
#pragma once

#include "ai/team/formation/formation_file.h"
#include "match/core/player.h"
#include "match/core/team.h"

#include <optional>

// Returns how badly two positions on the pitch fit each other; 0 for the same position.
int LINEUP_positionMismatchCost(int a, int b);
// Returns for each wanted position the index of a position of the formation, so that together they fit best.
std::array<int, FormationData::kOutfield> LINEUP_solveAssignment(const FormationData& formation,
                                                                 std::span<const int> wanted);
// Assigns the formation's positions (fewer for a reduced side), each player as near as possible to his own.
void LINEUP_assignPositions(const FormationData& formation, MatchTeam& team);
void LINEUP_assignTeamToFormation(MatchTeam& team); // uses the formation of the team sheet

PlayerRef LINEUP_findOnPitch(int team, int id);
// Returns the outfield player on the bench whose preferred position is nearest to this one. Their group
// (defence, midfield or attack) counts first, and the lane across the pitch only between equals.
std::optional<int> LINEUP_findSheetPlayerNearPosition(int team, int position);
// The substitute takes over the MatchPlayer, the position and the controller of the player who leaves.
void LINEUP_substitute(int team, int outId, int inId);
// Takes a player off without a substitute; the others close up. Returns false if too few are left to play on.
bool LINEUP_removePlayer(MatchTeam& team, MatchPlayer& player);

// Tells whether the match belongs to the championship's finals, which allow a longer bench.
bool LINEUP_isFinalsMatch();
