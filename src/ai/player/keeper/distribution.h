// A goalkeeper with the ball in his hands (Task::keeperWithBall) chooses how to give it away. The computer
// does so after a while; a human's buttons call the same functions. Each does nothing while he is in the
// middle of a move. release.cpp then lets the ball go.
#pragma once

#include "match/core/player.h"

void GOALIE_punt(MatchPlayer& keeper);
// Punts instead if no team-mate is free.
void GOALIE_throwOrRoll(MatchPlayer& keeper);
// Drops the ball to his feet, to run with it.
void GOALIE_juggleStart(MatchPlayer& keeper);

// Returns a random point on the middle half of the halfway line.
Vector3 GOALIE_drawPuntTarget();
