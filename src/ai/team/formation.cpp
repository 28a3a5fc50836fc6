/*
 * Leaves each player where he stands, because his target is his present position.
 */
#include "ai/team/formation.h"

#include "match/core/actors.h"

void FORMATION_initForMatch() {}

void FORMATION_refreshTeams() {}

void FORMATION_buildSlots(PlayState, bool) {}

Vector3 FORMATION_slotTarget(const MatchPlayer& player, PlayState)
{
    return PLAYER_getPosition(player);
}
