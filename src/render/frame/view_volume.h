// Tests boxes against what the main view port shows in its present perspective.
#pragma once

#include "system/vector.h"

#include <array>

// Six planes in world space, each a normal that points inwards (x, y, z) and a distance (w).
using ViewPlanes = std::array<Vector4, 6>;

ViewPlanes KivAuxComputeViewPlanes();
// Returns false if the whole box lies outside one of the planes.
bool KivAuxBoxVisible(const ViewPlanes& planes, Vector3 minimum, Vector3 maximum);
