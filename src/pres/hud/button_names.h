// How the HUD names the buttons of the device that a person holds.
#pragma once

#include "input/frame.h"
#include "match/core/refs.h"

#include <string>

// Returns the number of the controller at this machine that steers the player: 0 is the keyboard. None if the
// computer or another machine steers him.
std::optional<int> HUD_findLocalController(PlayerRef player);
// Returns the name of the key that stands for the button, or for a pad the button's own name or picture
// (kPadButtonPictures).
std::string HUD_nameButton(int controller, Button::Mask button);
