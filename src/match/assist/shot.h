// A human's shots and chips, and the elevation of everybody's shots. The stick gives the direction, which is
// bent towards the goal mouth, and the gauge the power from 0 to 1. Directions and angles are in turns.
#pragma once

#include "match/core/player.h"

#include <optional>

// The buttons call these with the controlled player.
void ASSIST_userShot(MatchPlayer& player);
void ASSIST_userShotB(MatchPlayer& player); // does nothing unless he is receiving the ball
void ASSIST_chipShot(MatchPlayer& player);

// Plans a chip in the direction, and makes the opposing goalkeeper react late to it.
void ASSIST_startChip(MatchPlayer& player, float direction, float power);

// Maps the wanted direction onto the goal: near the goal into its mouth, a little farther off just past a
// post, and far off not at all. Returns nothing if the player faces that way with his back to the goal.
std::optional<float> ASSIST_aimShot(const MatchPlayer& player, float wanted, float power);
// Returns the direction of a human's shot as it is struck: by the stick as it is now, if that is near `aim`,
// where the move sends the ball, or else the planned one.
float ASSIST_getAimOffset(const MatchPlayer& shooter, float aim, float planned, float power);

// Tells whether the planned shot is kept low: it is placed or weak, or the computer so decides near the goal.
// Draws a random number for a computer player.
bool CPUAI_isAssistedOrCloseRange(const MatchPlayer& shooter);
// Returns the elevation of the planned shot, which is that far from the goal.
float ASSIST_shotLiftAngle(const MatchPlayer& shooter, float power, float distance);

// Returns 1 if no opponent is near the player, and down to 0 the more of them stand in that direction.
float ASSIST_getPressureFactor(const MatchPlayer& player, float direction);
