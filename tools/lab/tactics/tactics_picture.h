// Draws what the team tactics have ordered: each player in the colour of his role, with an arrow to his
// target.
#pragma once

#include "lab/shape/shape_picture.h"

namespace Lab
{

// Adds the match as it stands to the picture.
void drawTactics(ShapePicture& picture);
void printTacticsLegend();

} // namespace Lab
