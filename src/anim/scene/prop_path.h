// The path of the ball in a cut-scene, where the match's ball physics does not run: 1,000 precomputed steps
// of flight, bounce and roll. BallProp (ball_prop.h) advances and restarts it.
//
// A step is one frame. Heights are those of the ball's lowest point, so 0 is on the ground.
#pragma once

#include "system/vector.h"

#include <array>

namespace Animation
{

struct PropDragConstants
{
    float dragXZ = 0, dragY = 0; // the share of the velocity that the air takes in a step
    float gravity = 0;           // added to the vertical velocity in a step; negative
    float friction = 0;          // the share of the velocity that rolling takes in a step
    float curl = 0.152587890625f, spinRetention = 0.976f;
};

struct PropPath
{
    static constexpr int kSteps = 1000;

    struct Entry
    {
        Vector3 position, velocity;
    };

    PropDragConstants constants; // set them before the path is computed
    float spin = 0;              // about the vertical, at step 0
    float step = 0;              // where the ball is now
    std::array<Entry, kSteps> entries;
};

// A part of a body that meets the ball.
struct PropContact
{
    Vector3 normal;   // of its surface, towards the ball
    Vector3 velocity; // units per step
    float restitution, grip;
};

// Starts the path anew at step 0.
void ANIM_computePropPath(PropPath& path, Vector3 position, Vector3 velocity);
// Starts the path anew from where the ball is now.
void ANIM_resetPropPath(PropPath& path, Vector3 velocity);
// Moves the ball along. At the path's end it is continued from there.
void ANIM_advancePropPath(PropPath& path, float steps);

Vector3 ANIM_samplePropPathPosition(const PropPath& path);
float ANIM_samplePropPathSpeed(const PropPath& path);

// These restart the path so that the ball, without spin, is at the target after that many steps: rolling, or
// through the air. They return false, and change nothing, for less than one step.
bool ANIM_solveGroundPass(PropPath& path, Vector3 target, int steps);
bool ANIM_solveAirKick(PropPath& path, Vector3 target, int steps);

// The ball is struck: it takes the part's horizontal velocity, and rebounds vertically.
void ANIM_propPlaneResponse(PropPath& path, const PropContact& contact);
// The ball is deflected: it rebounds from the part, and friction changes its spin. A ball that is already
// moving away from the part is left alone.
void ANIM_propSpinResponse(PropPath& path, const PropContact& contact);

// From the ball's lowest point to its centre, as cut-scenes take it.
inline constexpr float kPropBallRadius = 5.85f;

} // namespace Animation
