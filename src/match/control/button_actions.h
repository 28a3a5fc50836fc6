// What a controlled player's buttons do in open play, apart from the kicks (match/assist/): tricks with the
// ball, tackles, and changing to another player.
#pragma once

#include "match/core/player.h"

// These ask the dribbler for a trick towards the stick: the first for a fake shot, the second for a feint or
// cut. A player who shields the ball turns instead.
void ASSIST_firstTimeTouch(MatchPlayer& player);
void ASSIST_firstTimeTouch2(MatchPlayer& player);
// Asks the dribbler for a cut away from the second stick, which stands in for the run direction during the
// call.
void ASSIST_stickFlick(MatchPlayer& player);

// Start a slide and a standing tackle, unless the player is in the middle of another move.
void ASSIST_userChallenge(MatchPlayer& player);
void ASSIST_userTackle(MatchPlayer& player);

// Moves the controller on, unless the player has the ball or is about to take a restart.
void ASSIST_switchPlayer(MatchPlayer& player);
// Returns the player of his team who is nearest to where a high ball will land; none while the ball is low or
// he has it.
PlayerRef CONTROL_findLandingReceiver(const MatchPlayer& player);
// Moves the controller to that player, unless another person steers him.
void ASSIST_switchToLandingReceiver(MatchPlayer& player);
