// A camera's view, and the arithmetic on views that the camera's stages share. Lengths are pitch units.
// Unlike the rest of the match, views give their angles in radians.
#pragma once

#include "system/angle.h"
#include "system/vector.h"

#include <cstdint>

inline constexpr float kHalfTurnRadians = kRadiansPerTurn / 2;
inline constexpr float kDefaultNear = 25, kDefaultFar = 25000;

constexpr float CAMERA_degrees(float degrees)
{
    return degrees * kRadiansPerTurn / 360;
}

// How the user likes the match to be shown: the values of OPTIONS/CAMERA. Profiles store these numbers, so a
// new style goes behind the last one. It also needs its shots (pres/camera/shots.cpp), a higher limit in
// content/settings/camera.ini, and a name in the list of content/movies/options/game.movie. The names there
// stand for the styles 0 to 9 by their order, so the row then also needs `codes`, with a style for each name.
enum class CameraStyle : std::uint8_t
{
    playerPosition,
    broadcast,
    endToEnd,
    dramatic,
    panoramic,
    action,
    endDynamic,
    side,
    tele,
    tower,
    demo,
    userOrbit
};
inline constexpr int kCameraStyles = int(CameraStyle::userOrbit) + 1;

struct CameraView
{
    Vector3 position, target;
    float fieldOfView = 0; // horizontal, for a 4:3 picture
    float roll = 0;
    float near = 0, far = 0;
    float heading = 0; // of the line from the target to the position; 0 along +z
    float pitch = 0;   // negative when looking down
};

// Sets heading and pitch from position and target.
void CAMERA_computeAngles(CameraView& view);
// Sets the target, at that distance, from position, heading and pitch.
void CAMERA_targetFromAngles(CameraView& view, float distance);
// Interpolates linearly from `from` (share 0) to `to` (share 1) and computes the result's angles.
CameraView CAMERA_blendViews(const CameraView& from, const CameraView& to, float share);
// Returns the field of view in which something of this width, at this distance, fills the picture.
float CAMERA_fieldOfViewFor(float width, float distance);

// Eases a share from 0 to 1 in and out.
constexpr float CAMERA_smoothStep(float share)
{
    return share * share * (3 - 2 * share);
}

// The K value is the level-of-detail bias of the pitch's texture. It travels with every view.
inline constexpr int kDefaultKValue = -130;
int CAMERA_blendKValues(int from, int to, float share);
