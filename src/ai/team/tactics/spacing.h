// Keeps team-mates from standing in one place, and out of the way of the player on the ball. It changes the
// orders that they have just been given.
#pragma once

#include "match/core/player.h"
#include "match/core/team.h"

void TACTICS_spaceAttackers(const MatchTeam& team);
void TACTICS_spaceDefenders(const MatchTeam& team);

// Turns the mover's target away from the other player, the more the nearer they are, and far enough out that
// he gets `clearance` units away.
void TACTICS_stepAround(const MatchPlayer& mover, const MatchPlayer& other, float clearance);
