// The team tactics. In every step of open play they decide where each outfield player of both teams should
// be, and write that into his orders (orders.h). The defenders are matched to roles (roles.h); the attackers
// support the ball's owner and make runs (attack.h).
#pragma once

#include "match/core/state.h"

void TACTICS_reset(); // also resets the formations' slots
// Call at match start, after the teams' plans have been made.
void TACTICS_initForMatch();
void TACTICS_update(); // in open play, once a step
// Finds the offside line and the defenders' last line, as the first part of that update.
void TACTICS_measureLines();
// Moves the attackers' and the defenders' cycles on by one frame.
void TACTICS_advancePhases();

// Updates and returns the attacking team: the one that takes the restart or has the ball. A loose ball counts
// for the team that it favours.
int TACTICS_updateAttackingTeam(PlayState state);
// Tells whether the team is set to stand off and the ball is in the opponents' own third.
bool TACTICS_isHighPressZone(int team);
