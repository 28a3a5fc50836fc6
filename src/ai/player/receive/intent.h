// What the player who has the ball, or is about to get it, wants to do with it: taken from his controller or
// from the computer's decision, in every frame of the reception task before its step.
#pragma once

#include "ai/player/receive/receive_plan.h"

// Sets the wanted direction and speed in the player's plan, and sends a player who can cut the pass out after
// it. Returns false when that has ended this player's reception.
bool AI_steerBallHolder(MatchPlayer& player);
// Sets the direction and speed that the person who steers the player wants.
void AI_followController(const MatchPlayer& player, ReceivePlan& plan);

// Tells whether the stick of a person's keeper leads back with the ball in his own penalty area. He doesn't
// go there: after a pass back, the stick often still points to the goal when control has moved on to him, and
// he would run with the ball over his own line.
bool AI_isKeeperHeldBack(const MatchPlayer& player);
