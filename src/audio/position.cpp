/*
 * Works out how a point lies as heard from the match camera; without a camera, the struct's
 * defaults stand.
 */
#include "audio/position.h"

#include "pres/camera/camera.h"
#include "render/match/camera_view.h"
#include "system/angle.h"

AudioPosition AUDIO_positionfromcamera(Vector3 point)
{
    const CameraView* const camera = CAMERA_state();
    if (!camera)
        return {};
    const float x = point.x - camera->position.x, z = point.z - camera->position.z;
    // This heading points from the camera's target to the camera.
    const float turns = camera->heading / kRadiansPerTurn;
    const float sine = MATH_sin(turns), cosine = MATH_cos(turns);
    const float right = x * cosine - z * sine, ahead = -x * sine - z * cosine;
    // The mask wraps negative angles: a quarter turn to the left, -16384, becomes 49152.
    return {int(MATH_atan2(right, ahead) * 65536) & 65535, int(std::sqrt(x * x + z * z))};
}
