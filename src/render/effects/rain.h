// Falling rain. The scene draws it through the render module RMRAIN; these are for checks and measurements.
#pragma once

#include "system/vector.h"

#include <span>

// The two ends of a short line, in a cube of side 1 that is stretched over the pitch.
struct RainDrop
{
    Vector4 head, tail;
};
std::span<const RainDrop> RMRAIN_getDrops(); // those in the picture; none in dry weather
// Rain begins with a few drops, and each picture adds some until there are as many as the settings ask for.
int RMRAIN_countPicturesUntilAllFall();
// Moves the drops to this frame of the match clock.
void RMRAIN_update(double frame);
