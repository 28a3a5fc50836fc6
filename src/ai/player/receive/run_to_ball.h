// A player's way to a loose ball: a run that ends in a trap, or a move to the spot where he waits for it.
// AI_startReception (reception.h) chooses between the two.
#pragma once

#include "ai/player/receive/control_move.h"

// Starts the move to the spot at which the player stands and traps the ball that many frames from now. With
// 0 it is the frame in which a high ball comes down to his chest. Returns false, and changes nothing, when he
// cannot be there in time.
bool AI_planReceptionMove(MatchPlayer& player, int frames);

// Tells whether a person steers on although the player has met the ball and only comes to rest with it.
bool AI_isHeldByStop(const MatchPlayer& player);

// Returns the follow-up for a run to the ball, which plays a planned kick or starts a trap and the dribble.
Animation::FollowUp AI_footTrapFollowUp(const MatchPlayer& player);

// Plans a clearance, or a pass back onto the pitch, for a player who cannot safely take the ball along. With
// `force` he counts as being at the edge of the pitch.
void AI_safetyKick(MatchPlayer& player, bool force);

// Tells whether the opponent runs just ahead of the player on his way to the ball.
bool AI_isAheadOnBallLine(const MatchPlayer& player, const MatchPlayer& opponent);
