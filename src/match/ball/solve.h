// The flight of the ball in closed form: how fast to launch for a height, a distance or a time, and where it
// will be then. Times are frames, speeds units a frame. One frame of the simulation (flight.h) takes a fixed
// share of the speed and adds gravity; rolling takes another share. These are the sums of those rows.
#pragma once

#include "system/vector.h"

#include <optional>

// What the formulas need of the present constants.
struct BallSolver
{
    double drag = 0, gravity = 0;       // of the vertical speed: taken and added each frame
    double rollingLoss = 0;             // what is left of rolling speed is 1 - rollingLoss
    double logFall = 0, logRolling = 0; // logarithms of what each frame leaves

    double fallen(double frames) const; // what the given frames leave of the vertical speed
    double terminalSpeed() const { return gravity / drag; }
};
BallSolver BALL_makeSolver(float drag, float gravity, float rollingLoss);

// Up and down.
float BALL_verticalSpeedForTime(float from, float to, float frames); // the launch that is at `to` then
float BALL_verticalSpeedAfter(float speed, float frames);
float BALL_heightAfter(float from, float speed, float frames);
float BALL_speedForApexIn(float frames);
float BALL_framesToApex(float speed);
float BALL_apexHeightFrom(float height, float framesToApex);
float BALL_apexHeightForFlight(float from, float to, float frames);
float BALL_framesToApexHeight(float from, float apex); // of the launch that rises so high; -1 when none does

// The two moments when a launch passes a height: on its way up, and down.
struct PassingTimes
{
    float early, late;
};
std::optional<PassingTimes> BALL_timesAtHeight(float from, float to, float speed);
// Whole frames of the lob over an apex from one point to the other.
int BALL_framesForLob(Vector3 from, Vector3 to, float apexHeight);

// Along the ground.
float BALL_framesToCover(float distance, float speed); // in the air, by the vertical drag
float BALL_speedForDistanceInTime(float distance, float frames);
float BALL_rollDistance(float speed, float frames);
float BALL_rollDistanceBefore(float speed, float frames); // covered up to now
float BALL_rollSpeedAfter(float speed, float frames);
float BALL_rollFramesBetweenSpeeds(float from, float to);
float BALL_rollFramesBack(float distance, float speed);

// The launch that bounces once and then is at the target in the given frame. Arms the simulation to aim again
// at the bounce.
std::optional<Vector3> BALL_solveBounceKick(Vector3 from, Vector3 target, int frames);

// Both real branches of the Lambert W function for x from -1/e to -0.5/e, from a table.
struct LambertW
{
    float upper, lower;
    enum
    {
        between, // two entries
        atEnd,   // half a step beyond the table
        outside  // the table's end stands in
    } place;
};
LambertW BALL_lambertW(double x);
