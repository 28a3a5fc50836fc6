// Projects points as the renderer will, for checks that need no display.
#pragma once

#include "lab/drawing/board.h"
#include "render/match/camera_view.h"

#include <optional>

namespace Lab
{

// Returns where a point shows in a 4:3 picture, from -1 to 1 rightwards and upwards. Returns nothing for a
// point in front of the near plane.
std::optional<Point> project(const CameraView& view, Vector3 point);
bool isInPicture(const CameraView& view, Vector3 point);

} // namespace Lab
