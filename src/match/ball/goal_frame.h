// The ball's collisions with posts, crossbars, nets and the boards around the pitch. flight.cpp calls this
// for every simulated frame.
#pragma once

#include "match/ball/state.h"

// If the ball hit something in this frame, moves it back to the contact and makes it rebound, or lets the net
// catch it. Also records the lines and areas that the ball has entered.
void BALL_testGoalFrame(BallState& ball, BallPathEntry& entry);

// Reflects a velocity off a plane with this normal, keeping the share `restitution` of the speed.
Vector3 BALL_reflectVelocity(Vector3 velocity, Vector3 normal, float restitution);
