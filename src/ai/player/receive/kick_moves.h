// Finds and starts the move for a planned kick: one that meets the ball's predicted path from where the
// player runs or stands. The reception task calls these for a player whose kick is planned but not started.
#pragma once

#include "ai/player/receive/control_move.h"

// The distance from the goal at which a ball in the air is no longer shot or headed at it.
inline constexpr float kFarthestVolley = 1920;

// For a player who runs with the ball or onto it. Starts the move at once, or returns false if none fits now.
bool AI_tryFirstTimeMove(MatchPlayer& player);
// For a player who stands and waits for a pass. Chooses the move and the frame in which it starts, and takes
// him on towards ReceiveStep::kickChosen. Returns false if none fits.
bool AI_tryControlPointMove(MatchPlayer& player);
// Plays the move, slid onto the ball, and plans the reception of a pass.
void AI_startControlMove(MatchPlayer& player, const ControlMove& move, float facing);
