// What every player does in a frame beside his task.
#pragma once

#include "match/core/player.h"

void PLAYER_chooseDefaultTask(MatchPlayer& player);
void PLAYER_updateFrame(MatchPlayer& player);
void PLAYER_updatePhysics(MatchPlayer& player); // keeps clear of others, reckons with the ball

// At once, facing the ball.
void PLAYER_place(MatchPlayer& player, Vector3 position);
