// What stands in the ball's way: posts, bars, nets, and the boards around the pitch. Called for every
// simulated frame (flight.cpp).
#pragma once

#include "match/ball/state.h"

// Moves the ball back to where it met something and lets it rebound, or the net catch it. Notes lines and
// areas that it crosses.
void BALL_testGoalFrame(BallState& ball, BallPathEntry& entry);

// Off a plane with this normal; the speed that is left is the given share.
Vector3 BALL_reflectVelocity(Vector3 velocity, Vector3 normal, float restitution);
