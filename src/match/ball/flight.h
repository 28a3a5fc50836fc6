// How the ball moves: one frame of flight, bounce and roll at a time, appended to the path. Nothing here
// moves the ball that is on the pitch now.
#pragma once

#include "match/ball/state.h"

// Simulates further frames, as far as the path has room; returns how many.
int BALL_extendPath(BallState& ball, int frames);

// Of the weather: what the ground does (rain is 1) and, below, what the air does.
void BALL_readWeatherConstants(int weather, BallState& ball);
void BALL_readFlightConstants();
// A flight of its own for the next kick, until the ball touches something.
void BALL_setDrag(float dragY, float dragXZ, float gravity);
void BALL_endDragOverride();
void BALL_updateDragOverride(BallState& ball); // at every launch

// For who drives the flight from outside the match. Windows end with the next launch unless a driver is set;
// all three end with the period.
void BALL_setFlightWindows(FlightWindow curl, FlightWindow gravity);
void BALL_setExternalPathDriver(bool present);
void BALL_freezeCollisions();
void BALL_unfreezeCollisions();

// The steps of a frame that kick solvers share.
void BALL_applySpinFriction(float& speedX, float& speedZ, float& spin, float dragXZ, float curlFactor = 1);
void BALL_dampRolling(float& speedX, float& speedZ, float rolling);
float BALL_getBounceFactor(float verticalSpeed, const BallConstants& constants); // the speed after the ground
float BALL_fallStep(float verticalSpeed, const BallConstants& constants, float gravityFactor = 1);

// Frames until a ball at this height and speed has bounced so many times, or bounces no more.
int BALL_framesToBounces(int bounces, float height, float verticalSpeed);
