// What all of a human's kicks have in common: the direction and power that he asks for, and the moments at
// which a press of a kick button is ignored.
#pragma once

#include "match/core/player.h"

// Directions that differ by less than this angle, 22 degrees, count as the same when a kick is aimed.
inline constexpr float kAssistAngle = 0.06111111f;

// Returns the heading, in turns, in which the human wants the ball to go.
float ASSIST_wantedDirection(const MatchPlayer& player);
float ASSIST_gaugePower(const MatchPlayer& player); // of his team's gauge, 0 to 1

// Tells whether the ball is well out of the player's reach and rolling away from him.
bool ASSIST_isBallRunningAway(const MatchPlayer& player);
// Tells whether the kick goes to the team-mate who is selected in sniper mode.
bool ASSIST_isSniperKick(const MatchPlayer& player);
