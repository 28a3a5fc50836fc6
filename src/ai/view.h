// Whether a point on the pitch can be seen. Linked machines may look through different cameras: the answer
// can spare work, and must never change the match.
#pragma once

#include "match/core/setup.h"

#include <array>

bool AI_inCameraView(Vector3 point); // true while there is no camera

// The directions from the eye to the corners of a picture of 4 to 3.
std::array<Vector3, 4> AI_cameraViewCorners(const MatchCamera& camera);
// Seen from above, the point is nearer to the picture's middle than the corner is.
bool AI_withinViewAngle(Vector3 corner, Vector3 point, const MatchCamera& camera);
