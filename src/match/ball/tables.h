// Tables that answer for kicks aimed at a point: which launch brings the ball there in so many frames. They
// follow from the constants of the weather; a file may bring them ready.
#pragma once

#include "match/ball/state.h"

#include <cstddef>
#include <span>

// The spin with which the kick table's kicks are measured a second time.
inline constexpr float kCurlSpin = -0.1373291f;

// For the present weather: from balltab.bin, in rain balltabr.bin, when the file is there; else computed.
void BALL_calculateTables();
// As a file holds them. False, and nothing is taken, when these cannot be such tables.
bool BALL_readTables(std::span<const std::byte> file);
// From the present constants. Kicks the ball itself to see how it flies: reset it afterwards.
void BALL_computeTables();

// The frames in which a ball of this speed covers the distance, 1..479.
int BALL_findTrajectoryIndex(float distance, float speed);

// The launch that is at `to` after the frames. Nothing for frames outside 0..479.
std::optional<Vector3> BALL_velocityFromTable(Vector3 from, Vector3 to, float spin, int frames);
std::optional<Vector3> BALL_velocityFromBall(Vector3 target, int frames, float spin = 0);

// The launch that gets there at about this speed.
struct Trajectory
{
    Vector3 velocity;
    bool flattened = false; // it would have had to rise faster than allowed
    bool otherSpeed = false;
};
std::optional<Trajectory> BALL_solveTrajectory(Vector3 from, Vector3 to, float spin, float speed,
                                               float maxRise);
