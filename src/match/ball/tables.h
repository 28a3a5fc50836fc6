// Look-up tables that give the launch which brings the ball to a point in a given number of frames. They are
// computed from the weather's constants, or read from a file.
#pragma once

#include "match/ball/state.h"

#include <cstddef>
#include <span>

// The spin with which each kick in the table is measured a second time, to find its curl.
inline constexpr float kCurlSpin = -0.1373291f;

// Reads the tables for the current weather from balltab.bin (balltabr.bin in rain), or computes them if there
// is no such file.
void BALL_calculateTables();
// Returns false, and changes nothing, if the file's contents are not valid tables.
bool BALL_readTables(std::span<const std::byte> file);
// Computes the tables from the current constants. This launches the match's ball, which must be reset
// afterwards.
void BALL_computeTables();

// Returns the frames (1 to 479) that a ball launched at this speed needs to cover the distance.
int BALL_findTrajectoryIndex(float distance, float speed);

// Return the launch velocity with which the ball is at the target after that many frames, or nothing if
// `frames` is outside 0 to 479.
std::optional<Vector3> BALL_velocityFromTable(Vector3 from, Vector3 to, float spin, int frames);
std::optional<Vector3> BALL_velocityFromBall(Vector3 target, int frames, float spin = 0);

// The result of BALL_solveTrajectory: the launch that reaches a point with about a given horizontal speed.
struct Trajectory
{
    Vector3 velocity;
    bool flattened = false;  // the vertical speed was limited to `maxRise`
    bool otherSpeed = false; // the horizontal speed differs from the one asked for
};
std::optional<Trajectory> BALL_solveTrajectory(Vector3 from, Vector3 to, float spin, float speed,
                                               float maxRise);
