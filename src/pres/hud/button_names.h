// How the game names keys and buttons. Every text and caption that names one gets the name from here: hints
// on the pitch, the menus, the replay viewer and the page where keys and buttons are chosen.
#pragma once

#include "input/frame.h"
#include "match/core/refs.h"

#include <string>

// Returns the number of the controller at this machine that steers the player: 0 is the keyboard. None if the
// computer or another machine steers him.
std::optional<int> HUD_findLocalController(PlayerRef player);

// A key or a button as its device numbers it.
struct DeviceButton
{
    int deviceClass = 0; // as DeviceClass
    int number = 0;      // a key's scan code, or a pad's button from 1; 0 for none
};

enum class ButtonUse
{
    play, // as the player has chosen them
    menu  // the same for everybody
};
// Returns what stands for the game's button on a controller of this machine.
DeviceButton HUD_findButton(int controller, Button::Mask button, ButtonUse use);

enum class NameLength
{
    full,
    cap // for a small key cap: of "Button 3" only the number
};
// Returns a key's name as its keyboard shows it, or a pad's button as a name or a picture
// (kPadButtonPictures). If nobody knows the pad's layout, its buttons have numbers.
std::string HUD_nameButton(DeviceButton button, NameLength length = NameLength::full);
std::string HUD_nameButton(int controller, Button::Mask button);
// The same for the controller at this machine that was used last.
std::string HUD_nameButtonInUse(Button::Mask button);
