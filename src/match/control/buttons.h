// Follows a controller's eight buttons. A new press asks the control context for a binding (bindings.h),
// whose handler then runs every frame until it reports the action finished.
#pragma once

#include "match/control/waiting_press.h"

// Returns what a new press of this key starts in this context; no handler if it starts nothing.
using BindingDispatcher = ButtonBinding (*)(ControlContext context, ButtonKey key, MatchPlayer& player);

// Runs the buttons of a controller that steers a player, for one step.
void CONTROL_updateButtonList(MatchController& controller, BindingDispatcher dispatcher);
// The same with the game's bindings. Without a control context the buttons are reset instead.
void CONTROL_processButtons(MatchController& controller);

// Abandon the running actions. A button that is held down starts nothing until it is pressed again.
void CONTROL_resetButton(MatchController& controller, ButtonKey key);
void CONTROL_resetButtonStates(MatchController& controller);
// Call this when a menu over the match closes. The button that closed it starts nothing until it is pressed
// again. One that has been held down since before the menu goes on.
void CONTROL_ignoreHeldButtons();
// Call this for each new input. Until the button that closed the menu has come up, it counts as up.
void CONTROL_hideMenuPresses(MatchController& controller);

// Starts the action at the press.
bool CONTROL_buttonHandler(ButtonState& button, bool down);
// The same for a tackle. It is noted, because people tap the button until they see that the ball is won.
bool CONTROL_tackleHandler(ButtonState& button, bool down);
// Call this in each step from when the person has done his part for a kick, and pointed in that direction. It
// says whether the kick is to be played now, and if so, lets it go there.
PressVerdict CONTROL_readyKick(ButtonState& button, std::optional<float> heading);
// Starts a kick at the press, or when it becomes possible.
bool CONTROL_kickHandler(ButtonState& button, bool down);
// Calls for a run at the press. While a team-mate is about to pass, it waits until the ball has left his
// foot, for it may be he who is to run.
bool CONTROL_callHandler(ButtonState& button, bool down);
// The same for a button that is also held down together with others: only a tap is a call. Held for longer,
// it starts the hold action.
bool CONTROL_tapOrHoldHandler(ButtonState& button, bool down);
