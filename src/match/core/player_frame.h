// What every player does in a frame beside his task, and how he comes to a new situation.
#pragma once

#include "match/core/player.h"

void PLAYER_chooseDefaultTask(MatchPlayer& player);
void PLAYER_updateFrame(MatchPlayer& player);
void PLAYER_updatePhysics(MatchPlayer& player);    // keeps clear of others, reckons with the ball
void PLAYER_postStatus(const MatchPlayer& player); // for the display

// Rested, at that place, facing the ball, with nothing left of what he did before.
void PLAYER_resetForSituation(MatchPlayer& player, Vector3 point);
void PLAYER_parkOffPitch(MatchPlayer& player);
