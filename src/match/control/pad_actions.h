// Reads the values of a controller's pad snapshots. The pad's style decides which values are bound and how
// each is scaled, so nobody else reads a snapshot directly.
#pragma once

#include "match/control/controller.h"

#include <span>

// Indices into a PadSnapshot.
enum class PadAction : std::uint8_t
{
    stickX = 0,
    stickY = 1,
    secondStickX = 2,
    secondStickY = 3,
    alternativeX = 4, // of a second movement stick, which the standard pads lack
    alternativeY = 5,
    triangle = 6,
    circle = 7,
    cross = 8,
    square = 9,
    L2 = 10,
    R1 = 11,
    L1 = 12,
    R2 = 13,
    cameraHeading = 22,
    style = 23
};

// The names say how a value is to be read, not what device gave it: keys deliver -1, 0 and 1, which are
// scaled up like an analogue value, while a stick's -127..128 are used as they are, like a digital one.
enum class ActionKind : std::uint8_t
{
    unbound,
    signedDigital,
    analogue,
    digital,
    analogueButton,
    highByte
};

// Returns the kinds of the 24 actions for a pad style from 0 to 7, or an empty table for any other style.
std::span<const ActionKind> CONTROL_getMappingTable(int style);

bool CONTROL_isActionBound(const MatchController& controller, PadAction action);
bool CONTROL_isDigitalAction(const MatchController& controller, PadAction action);
bool CONTROL_isAnalogueAction(const MatchController& controller, PadAction action);

// Returns this frame's value: reduced to its sign for the digital kinds, 0 for an unbound action.
int CONTROL_getActionValue(const MatchController& controller, PadAction action);
int CONTROL_getActionRaw(const MatchController& controller, PadAction action);

// Tell whether a button went down, or came up, in this frame.
bool CONTROL_isActionPressed(const MatchController& controller, PadAction action);
bool CONTROL_isActionReleased(const MatchController& controller, PadAction action);

// A stick's deflection; 127 or more is full. Right and up are positive.
struct StickVector
{
    int x = 0, y = 0;
};
StickVector CONTROL_getStickVector(const MatchController& controller); // the movement stick
StickVector CONTROL_getActionPair(const MatchController& controller);  // the second stick
