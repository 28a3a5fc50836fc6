// Where a goalkeeper stands while no shot is coming: his idle task, and his place at a penalty.
#pragma once

#include "match/core/player.h"

// Puts the keeper on the middle of his goal line, ready to dive.
void GOALIE_placeForPenalty(MatchPlayer& keeper);
// Moves the player's controller, if he has one, to the team-mate who is nearest to the restart's spot.
void AI_passControlToRestartPlayer(const MatchPlayer& player);
