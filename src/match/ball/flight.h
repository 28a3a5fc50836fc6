// The ball's physics: flight, bounce and roll are simulated frame by frame and appended to the predicted
// path. Nothing here changes the ball's current position.
#pragma once

#include "match/ball/state.h"
#include "match/pitch/conditions.h"

// Appends up to this many frames to the path, and returns how many there was room for.
int BALL_extendPath(BallState& ball, int frames);

// Read the settings for bounce and roll, and for drag and gravity.
void BALL_readWeatherConstants(Weather weather, BallState& ball);
void BALL_readFlightConstants();
// Overrides drag and gravity for the next kick, until the ball touches something.
void BALL_setDrag(float dragY, float dragXZ, float gravity);
void BALL_endDragOverride();
void BALL_updateDragOverride(BallState& ball); // at every launch

// For code that directs the flight from outside the simulation. The windows are cleared by the next launch
// unless an external driver is present. Windows, driver and frozen collisions are all reset with the period.
void BALL_setFlightWindows(FlightWindow curl, FlightWindow gravity);
void BALL_setExternalPathDriver(bool present);
void BALL_freezeCollisions();
void BALL_unfreezeCollisions();

// Parts of one frame's physics, shared with the kick solvers.
void BALL_applySpinFriction(float& speedX, float& speedZ, float& spin, float dragXZ, float curlFactor = 1);
void BALL_dampRolling(float& speedX, float& speedZ, float rolling);
float BALL_getBounceFactor(float verticalSpeed, const BallConstants& constants); // returns the rebound speed
float BALL_fallStep(float verticalSpeed, const BallConstants& constants, float gravityFactor = 1);

// Returns the frames until a ball with this height and vertical speed has bounced this many times, or has
// stopped bouncing.
int BALL_framesToBounces(int bounces, float height, float verticalSpeed);
