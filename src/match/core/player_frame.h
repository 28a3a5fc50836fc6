// The per-step update of a player, and his reset for a new situation.
#pragma once

#include "match/core/player.h"

// Runs the player's task and updates his condition, for one step.
void PLAYER_updateFrame(MatchPlayer& player);
// Updates the player's gaze and gait. Runs for all players before any task does.
void PLAYER_updatePhysics(MatchPlayer& player);
void PLAYER_postStatus(const MatchPlayer& player); // for the display

// Puts the player at the point, rested and facing the ball, and clears his task and movement.
void PLAYER_resetForSituation(MatchPlayer& player, Vector3 point);
void PLAYER_parkOffPitch(MatchPlayer& player);
