// Follows a controller's eight buttons. A new press asks the control context for a binding (bindings.h),
// whose handler then runs every frame until it reports the action finished.
#pragma once

#include "match/control/controller.h"

// Returns what a new press of this key starts in this context; no handler if it starts nothing.
using BindingDispatcher = ButtonBinding (*)(ControlContext context, ButtonKey key, MatchPlayer& player);

// Runs the buttons of a controller that steers a player, for one step.
void CONTROL_updateButtonList(MatchController& controller, BindingDispatcher dispatcher);
// The same with the game's bindings. Without a control context the buttons are reset instead.
void CONTROL_processButtons(MatchController& controller);

// Abandon the running actions. A button that is held down starts nothing until it is pressed again.
void CONTROL_resetButton(MatchController& controller, ButtonKey key);
void CONTROL_resetButtonStates(MatchController& controller);
// Call this when a menu over the match closes. The button that closed it, and any other that is held down
// now, starts nothing until it is pressed again.
void CONTROL_ignoreHeldButtons();

// Starts the action at the press.
bool CONTROL_buttonHandler(ButtonState& button, bool down);
// The same for a kick. A player who has just won the ball kicks it when the move of his tackle has ended, in
// the direction that the stick had at the press.
bool CONTROL_kickHandler(ButtonState& button, bool down);
// Starts the action at a release within 10 frames, or else the hold action while the button is still down.
bool CONTROL_tapOrHoldHandler(ButtonState& button, bool down);
