// Projects points as the renderer will, and sketches a view of the match as a line drawing.
#pragma once

#include "lab/drawing/board.h"
#include "pres/camera/view.h"

#include <optional>

namespace Lab
{

// Returns where a point shows in a 4:3 picture, from -1 to 1 rightwards and upwards. Returns nothing for a
// point in front of the near plane.
std::optional<Point> project(const CameraView& view, Vector3 point);
bool isInPicture(const CameraView& view, Vector3 point);

// Draws lines, goals, players and ball into that rectangle of a board that is measured in pixels.
void sketchMatch(Board& board, Area tile, const CameraView& view);

} // namespace Lab
