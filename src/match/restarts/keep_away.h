// Keeps the players who do not take a restart at the distance that the laws ask for, and tells the referee
// when they are in place.
#pragma once

#include "match/core/player.h"

// Tells whether the point is far enough from the restart spot for an opponent.
bool PLAYER_isFarEnoughFromRestart(Vector3 point);
// Corrects the player's move target so that it neither lies too near the ball nor leads him past it. Runs
// after his task in every frame outside open play.
void PLAYER_keepAwayFromRestart(const MatchPlayer& player);

// Tells whether the player need not hold the restart up, and sets kPlayerNotInPlace accordingly. If he does
// hold it up, he is sent to his place.
bool TASK_isAtRestartPosition(MatchPlayer& player);
// Returns the speed at which he walks there: `speed`, lowered near the place and far behind the ball.
float PLAYER_restartMoveSpeed(const MatchPlayer& player, float speed);
// At a kick-off, returns the point moved into the player's own half.
Vector3 TASK_clampKickOffHalf(const MatchPlayer& player, Vector3 point);
