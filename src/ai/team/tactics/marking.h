// The orders for the defenders who do not go for the ball: they mark an attacker or keep the team's shape.
#pragma once

#include "match/core/player.h"
#include "match/core/team.h"

// Sends the marker between his man and the goal, as tightly as the team's defence setting asks.
void TACTICS_markAttacker(MatchPlayer& marker, MatchPlayer& attacker);
// Sends a defender to his slot, but no deeper than the last line.
void TACTICS_freePosition(MatchPlayer& defender);
// Moves a full-back inside when a central defender has been drawn out of the line.
void TACTICS_coverDrawnDefender(const MatchTeam& team);
