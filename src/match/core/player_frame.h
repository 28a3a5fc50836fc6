// What every player does in a frame beside his task, and how he comes to a new situation.
#pragma once

#include "match/core/player.h"

// Runs the player's task and updates his condition, for one step.
void PLAYER_updateFrame(MatchPlayer& player);
// Updates where he looks and how he walks. Runs for all players before any task does.
void PLAYER_updatePhysics(MatchPlayer& player);
void PLAYER_postStatus(const MatchPlayer& player); // for the display

// Rested, at that place, facing the ball, with nothing left of what he did before.
void PLAYER_resetForSituation(MatchPlayer& player, Vector3 point);
void PLAYER_parkOffPitch(MatchPlayer& player);
