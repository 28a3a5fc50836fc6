// Who of a team plays where, and who has left the pitch.
#pragma once

#include "match/core/player.h"
#include "match/core/team.h"

void LINEUP_assignPositions(MatchTeam& team);
// The others close up. False when too few are left to play on.
bool LINEUP_removePlayer(MatchTeam& team, MatchPlayer& player);
