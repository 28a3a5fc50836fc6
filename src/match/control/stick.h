// Turns a controller's sticks into headings on the pitch. All angles are in turns. A query for a player
// without a controller, or with the stick at rest, gives nothing.
#pragma once

#include "match/control/pad_actions.h"

#include <optional>

struct StickPolar
{
    float magnitude = 0; // 0 to 1; 0 within the dead zone
    float angle = 0;
};
// The angle is 0 to the right and a quarter turn upwards. The edge of the square counts as full deflection.
StickPolar CONTROL_stickToPolar(StickVector stick);
// Returns the heading on the pitch that looks like this stick angle through the controller's camera.
float CONTROL_cameraRelativeAngle(const MatchController& controller, float angle);

// Reads the movement stick and moves the smoothed direction after it. Runs once a frame.
void CONTROL_updateStick(MatchController& controller);

std::optional<float> CONTROL_getStickAngle(ControllerRef controller);     // as the stick is held
std::optional<float> CONTROL_getStickDirection(ControllerRef controller); // as a heading on the pitch
// Returns the forced direction while it lasts, or else the stick's heading.
std::optional<float> CONTROL_getRunDirection(ControllerRef controller);
// Overrides the stick with this heading for that many frames.
void CONTROL_forceDirection(MatchController& controller, float heading, int frames);

// The second stick, with its angle as a heading on the pitch.
std::optional<StickPolar> CONTROL_getSecondStickPolar(ControllerRef controller);
std::optional<float> CONTROL_getStickRun(ControllerRef controller);
