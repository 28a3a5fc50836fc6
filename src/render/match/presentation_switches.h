// Decides in each frame what the HUD, the popups and the indicators on the pitch may show, and copies their
// figures into the match set-up.
#pragma once

#include "match/rules/state.h"

// RM_updateScene calls it.
void RM_updatePresentation();

// The last five kicks of each side in a penalty shoot-out.
struct ShootoutDisplay
{
    bool shown = false;
    std::array<std::array<KickMark, ShootoutState::kKicks>, 2> marks{};
};
inline ShootoutDisplay gShootoutDisplay;

// Returns the HUD's colour number for a controller. Those of other machines all have the same colour.
int RM_controllerColour(int controller);
