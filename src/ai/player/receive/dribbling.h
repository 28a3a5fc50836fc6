// Starts and steers a player's run with the ball, which a dribble node plays (match/body/dribble_node.h).
// Speeds are units per frame, directions turns.
#pragma once

#include "ai/player/receive/control_move.h"

// Puts the player into the reception task, running with the ball at that speed and phase of his stride. With
// `runNow` the task's handler runs inside the call.
void AI_startDribble(MatchPlayer& player, float speed, float phase, bool runNow);
// Gives the ball to a player whose present move, a tackle or a save, ends in that many frames.
void AI_gainBallAfterMove(MatchPlayer& player, int frames);

// These three are for a player in the reception task. The first goes over from a run into the dribble.
void AI_runOnWithBall(MatchPlayer& player, float speed, float phase);
// Claims the ball and starts the dribble with this trap, slid onto the ball. Returns false, and changes
// nothing, when the ball is too far away.
bool AI_startTrap(MatchPlayer& player, const ControlMove& trap, float facing);
// Passes the player's wishes on to his dribble node, and announces its next touch.
void AI_steerDribble(MatchPlayer& player);

// Tells whether the player dribbles and has touched the ball since he began to.
bool AI_canControlBall(const MatchPlayer& player);
// Makes a dribbler lean into an opponent and turn only away from him, or ends that. `side` is where the
// opponent is: positive for left, negative for right. Returns false when the player does not dribble.
bool AI_setTurnMode(MatchPlayer& player, bool on, int side, float value = 0);
// Tells whether a turn to the direction is one to the right. For nearly half a turn the ball's side decides.
bool AI_turnIsNegative(const MatchPlayer& player, float direction);
