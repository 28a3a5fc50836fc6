// Decides in each frame what the HUD, the popups and the indicators on the pitch may show, and copies their
// figures into the match set-up.
#pragma once

#include "match/rules/state.h"

// RM_updateScene calls it.
void RM_updatePresentation();

struct ShootoutDisplay
{
    bool shown = false;
    std::array<int, 2> goals{}; // all that each side has scored in the shoot-out
    // The kicks of the present five rounds.
    std::array<std::array<KickMark, ShootoutState::kKicks>, 2> marks{};
};
inline ShootoutDisplay gShootoutDisplay;

// Returns the HUD's colour number for a controller. Those of other machines all have the same colour.
int RM_controllerColour(int controller);
