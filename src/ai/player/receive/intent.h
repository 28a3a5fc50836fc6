// What the player who has the ball, or is about to get it, wants to do with it: taken from his controller or
// from the computer's decision, in every frame of the reception task before its step.
#pragma once

#include "match/core/player.h"

// Sets the wanted direction and speed in the player's plan, and sends a player who can cut the pass out after
// it. Returns false when that has ended this player's reception.
bool AI_steerBallHolder(MatchPlayer& player);
