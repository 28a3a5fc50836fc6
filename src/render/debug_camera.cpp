/*
 * Keeps the one pose of the free camera, which each update turns and then moves, and makes view
 * matrices from this or any other pose. Poses hold radians, while the matrix and sine functions
 * take turns, so angles are converted at each call.
 */
#include "render/debug_camera.h"

#include "system/angle.h"

static constexpr CameraPose kStart = {{0, 1500, 3500}, 0, -0.4f, 0};
static constexpr float kStep = 40;     // in a frame, about 50 yards a second
static constexpr float kTurn = 0.025f; // radians in a frame, a quarter turn a second
// Just under a quarter turn (1.571), so the camera can't tip over backwards.
static constexpr float kSteepest = 1.55f;

static CameraPose s_pose = kStart;

void DEBUGCAM_init()
{
    s_pose = kStart;
}

void DEBUGCAM_update(const DebugCameraMove& move)
{
    // The remainder keeps the heading within half a turn to either side, however long the camera
    // turns.
    s_pose.heading = std::remainder(s_pose.heading + move.turnLeft * kTurn, kRadiansPerTurn);
    s_pose.pitch = std::clamp(s_pose.pitch + move.lookUp * kTurn, -kSteepest, kSteepest);
    const SineCosine heading = MATH_sincos(s_pose.heading * kTurnsPerRadian);
    // Sideways movement stays level, while forward movement follows the pitch and can climb.
    const Vector3 right = {heading.cosine, 0, -heading.sine};
    s_pose.position +=
        (move.right * right + move.up * Vector3{0, 1, 0} + move.forward * DEBUGCAM_getdirection(s_pose)) *
        kStep;
}

CameraPose DEBUGCAM_getpose()
{
    return s_pose;
}

CameraLens DEBUGCAM_getlens()
{
    return {1, 35, 22000};
}

Matrix44 DEBUGCAM_makeview(const CameraPose& pose)
{
    // The inverse of the pose: everything is negated, and the position goes first so that the
    // turns are about the camera.
    Matrix44 view;
    MAT4_translate(view, -pose.position);
    MAT4_rotatey(view, -pose.heading * kTurnsPerRadian);
    MAT4_rotatex(view, -pose.pitch * kTurnsPerRadian);
    MAT4_rotatez(view, -pose.roll * kTurnsPerRadian);
    return view;
}

Vector3 DEBUGCAM_getdirection(const CameraPose& pose)
{
    const SineCosine heading = MATH_sincos(pose.heading * kTurnsPerRadian);
    const SineCosine pitch = MATH_sincos(pose.pitch * kTurnsPerRadian);
    return {-pitch.cosine * heading.sine, pitch.sine, -pitch.cosine * heading.cosine};
}
