// The device state that PCode sets outside its effect: what a technique's header resets, fog, and the fixed
// function's lights.
#pragma once

#include "qvgl/model/colour.h"

namespace QVGL
{

// Turns lighting off, chooses the vertex processing and passes the current display's fog on: to the device
// for a fixed-function technique, to RenderMethodConstants::gFogParameters for one with a vertex shader.
void BeginTechniqueState(bool fixedFunction);

// Turns the fixed function's lighting on with these lights, or off for null.
void SetFixedFunctionLights(const DirectionalLights* lights);

} // namespace QVGL
