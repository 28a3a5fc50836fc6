// Two opponents under one high ball: the receiver, and a challenger who takes his place beside him. They
// jostle until the ball comes down; if both want to play it, a draw weighted by their heading decides.
#pragma once

#include "ai/player/receive/control_move.h"

// Sends the nearest opponent who can be there in time to challenge a receiver who waits for a high ball.
// While the pass is only planned, `passer` is the player who is about to kick it; once the ball is in the
// air, nobody. He may be an opponent of the receiver, but he can't be the challenger: that would replace the
// plan of his kick.
void AI_findHeaderContest(MatchPlayer& receiver, PlayerRef passer);
// Starts the jostle, once the challenger and the receiver both stand at their spots.
void AI_startHeaderJostle(MatchPlayer& challenger);
// Returns whether the player, whose kicking move is due, gets to the ball. The loser is sent back to
// ReceiveStep::runToBall.
bool AI_resolveContest(MatchPlayer& player);
// Ends the reception of the player's opponent in the duel, who jumps with him if he plays a move, and slides
// as he does.
void AI_dismissContestPartner(MatchPlayer& player, const ControlMove& move, Vector3 slide = {});
// Returns the plan of the player's opponent in the duel, while that opponent is still in it.
ReceivePlan* AI_contestPartnerPlan(const MatchPlayer& player);
