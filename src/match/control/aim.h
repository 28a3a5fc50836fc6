// Where a person points with the movement stick or the arrow keys. Fingers don't come up all at once, and
// often come up just before the button. So the aim outlasts the push for a moment. Whatever is released or
// decided by letting go asks for the aim: kicks with a power gauge, throws, penalties and dives. Runs, and a
// pass that is played at the press, follow the stick itself (stick.h).
#pragma once

#include "match/control/stick.h"

// Moves the aim after the stick. CONTROL_updateStick calls it once a step.
void CONTROL_updateAim(MatchController& controller);

// Returns the aim as the stick was held; nothing once the stick has been at rest for longer than a moment, or
// for a player without a controller.
std::optional<StickPolar> CONTROL_getAim(ControllerRef controller);
std::optional<float> CONTROL_getAimHeading(ControllerRef controller); // the same as a heading on the pitch

// Call this in each step in which an action still has to wait: the aim then stays although the stick is at
// rest. A new push replaces it.
void CONTROL_holdAim(MatchController& controller);
// Tells whether an arrow that points past the goal is still where it was for the last kick. It then says
// nothing about a shot.
bool CONTROL_isArrowLeftOver(const MatchPlayer& shooter, float heading);
// Lets this heading stand in for the stick until the end of this step, for the action that starts now.
void CONTROL_steerTowards(MatchController& controller, float heading);
