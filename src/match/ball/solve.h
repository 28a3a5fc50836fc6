// Closed-form solutions of the ball's flight: the launch speed for a given height, distance or time, and the
// position after a given time. Times are in frames and speeds in units a frame. Each simulated frame
// (flight.h) removes a fixed share of the speed and adds gravity, so the formulas are sums of geometric
// series.
#pragma once

#include "system/vector.h"

#include <optional>

// The constants that the formulas need.
struct BallSolver
{
    double drag = 0, gravity = 0; // the share of the vertical speed lost, and the speed added, in each frame
    double rollingLoss = 0;       // the share of the rolling speed lost in each frame
    double logFall = 0, logRolling = 0; // log(1 - drag) and log(1 - rollingLoss)

    double fallen(double frames) const; // the share of the vertical speed that is left after that many frames
    double terminalSpeed() const { return gravity / drag; }
};
BallSolver BALL_makeSolver(float drag, float gravity, float rollingLoss);

// Vertical motion; `from` and `to` are heights.
float BALL_verticalSpeedForTime(float from, float to,
                                float frames); // the launch speed that reaches `to` in that time
float BALL_verticalSpeedAfter(float speed, float frames);
float BALL_heightAfter(float from, float speed, float frames);
float BALL_speedForApexIn(float frames);
float BALL_framesToApex(float speed);
float BALL_apexHeightFrom(float height, float framesToApex);
float BALL_apexHeightForFlight(float from, float to, float frames);
float BALL_framesToApexHeight(float from, float apex); // -1 if no launch reaches that apex

// The two times at which a launched ball passes a height: on its way up and on its way down.
struct PassingTimes
{
    float early, late;
};
std::optional<PassingTimes> BALL_timesAtHeight(float from, float to, float speed);
// Returns the flight time, in whole frames, of a lob with this apex height; 0 if there is no such lob.
int BALL_framesForLob(Vector3 from, Vector3 to, float apexHeight);

// Horizontal motion. All but the first function are for a rolling ball.
float BALL_framesToCover(float distance, float speed); // in the air, using the vertical drag
float BALL_speedForDistanceInTime(float distance, float frames);
float BALL_rollDistance(float speed, float frames);
float BALL_rollDistanceBefore(float speed, float frames); // the distance rolled in the last `frames`
float BALL_rollSpeedAfter(float speed, float frames);
float BALL_rollFramesBetweenSpeeds(float from, float to);
float BALL_rollFramesBack(float distance, float speed);

// Returns the launch velocity with which the ball bounces once and is at the target in the given frame. Also
// makes the simulation correct the aim at the bounce.
std::optional<Vector3> BALL_solveBounceKick(Vector3 from, Vector3 target, int frames);

// Both real branches of the Lambert W function for x from -1/e to -0.5/e, from a table.
struct LambertW
{
    float upper, lower;
    // Where x lay in the table: between two entries, up to one step beyond its end, or farther outside (the
    // table's last value is then returned).
    enum
    {
        between,
        atEnd,
        outside
    } place;
};
LambertW BALL_lambertW(double x);
