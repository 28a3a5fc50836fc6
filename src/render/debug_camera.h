// A camera that flies freely, in place of the match's while USE_DEBUG_CAMERA is set. The scene update moves
// it; renderers of grass and particles ask where it is. The match's camera gets its view matrix here too.
#pragma once

#include "system/matrix.h"

// Angles in radians. Heading and pitch 0 look along -z. Rising, they turn to the left and look up; a rising
// roll leans to the left.
struct CameraPose
{
    Vector3 position;
    float heading = 0, pitch = 0, roll = 0;
};
struct CameraLens
{
    float fieldOfView; // radians
    float nearest, farthest;
};

// What the keys ask for in this frame, each from -1 to 1.
struct DebugCameraMove
{
    float right = 0, up = 0, forward = 0;
    float turnLeft = 0, lookUp = 0;
};

void DEBUGCAM_init(); // above one end, looking at the centre spot
void DEBUGCAM_update(const DebugCameraMove& move);
CameraPose DEBUGCAM_getpose();
CameraLens DEBUGCAM_getlens();

Matrix44 DEBUGCAM_makeview(const CameraPose& pose);    // from the pitch to what the lens sees, along -z
Vector3 DEBUGCAM_getdirection(const CameraPose& pose); // of length 1
