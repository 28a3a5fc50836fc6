// Distances for depth of field. Lengths are pitch units unless a comment says otherwise.
#pragma once

#include "match/core/player.h"

// Return the distance of a point, or of a player's bone, from the plane of the renderer's current camera.
float PRES_viewDepth(Vector3 point);
float PRES_actorViewDepth(const MatchPlayer& player, int bone);

// Return the circle of confusion, in millimetres, of something `offset` behind or in front of the distance
// in focus, for a lens of this focal length in millimetres.
float PRES_lensNearLimit(float focus, float offset, float focalLength);
float PRES_lensFarLimit(float focus, float offset, float focalLength);
