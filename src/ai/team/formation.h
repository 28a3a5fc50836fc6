// Where everybody stands when nothing else moves him.
#pragma once

#include "match/core/player.h"
#include "match/core/state.h"

void FORMATION_initForMatch();
void FORMATION_refreshTeams(); // after a change of ends
void FORMATION_buildSlots(PlayState state, bool force);
// His place at a restart, or in open play.
Vector3 FORMATION_slotTarget(const MatchPlayer& player, PlayState state);
