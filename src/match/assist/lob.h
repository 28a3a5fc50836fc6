// A human's high balls. The buttons call these with the controlled player; they take the direction from the
// stick and the length from the power gauge, name the player who is expected to meet the ball, and plan the
// kick.
#pragma once

#include "match/core/player.h"

// Plays a lob or, from deep on a wing, a cross.
void ASSIST_userCross(MatchPlayer& player);
// The variant with the modifier button: the curl depends on his skill, and diving headers are rarer.
void ASSIST_userCrossB(MatchPlayer& player);
// The same as ASSIST_userCross for a player who is receiving the ball. Does nothing for any other.
void ASSIST_userCrossC(MatchPlayer& player);
// Plays a flat lob into the space beyond a team-mate.
void ASSIST_throughLob(MatchPlayer& player);
// Kicks the ball far upfield. Away from his own goal it is refused while an opponent is winning the ball.
void ASSIST_clearance(MatchPlayer& player);
