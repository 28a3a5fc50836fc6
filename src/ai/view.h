// Tests whether a point on the pitch is in the camera's view. Linked machines may have different cameras, so
// the answer may only be used to save work and must never affect the match.
#pragma once

#include "match/core/hooks.h"

#include <array>

bool AI_inCameraView(Vector3 point); // true while there is no camera

// Returns the directions from the eye to the four corners of a 4:3 picture.
std::array<Vector3, 4> AI_cameraViewCorners(const MatchCamera& camera);
// Tells whether, seen from above, the point lies at a smaller angle to the view direction than the corner
// does.
bool AI_withinViewAngle(Vector3 corner, Vector3 point, const MatchCamera& camera);
