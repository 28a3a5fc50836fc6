// Turns the current input frame into the movie player's pointer and key events. One press is sent several
// times, under each source that fits, and a script listens to one of them.
#pragma once

#include "input/controllers.h"
#include "input/machines.h"

enum class MenuKey
{
    pointer = 0,
    left = 1,
    right = 2,
    up = 14,
    down = 15,
    letterO = 79,
    triangle = 84,
    cross = 88,
    select = 300,
    start = 301,
    circle = 304,
    square = 305,
    L1 = 306,
    R1 = 307,
    L2 = 308,
    R2 = 309,
    L3 = 310,
    R3 = 311,
    padPluggedIn = 350,
    padUnplugged = 351
};

enum class MenuSource
{
    pointer = 1,
    firstController = 2, // the others follow, numbered without gaps
    secondController = 3,
    keyboard = 65, // typed characters
    home = 100,
    away = 101,
    any = 102,
    unmapped = 103 // any controller, whatever the player has mapped; the menus listen to this one
};

struct ControllerList
{
    std::array<bool, kControllers> active{};
    int count = 0;
};
ControllerList FE_listControllers();

// Menus number only the controllers that are plugged in, without gaps; the keyboard is always 0. Returns the
// keyboard if there are not so many: a pad may have been unplugged since its last key.
int FE_findController(int menuNumber);
// The reverse, for a controller that is plugged in.
int FE_menuNumberOf(int controller);

inline bool FE_choosingSides = false; // left and right also move the controllers between the sides
inline bool FE_mappingScreen = false; // the controls screen shows; no keys are sent from MenuSource::any

void FE_followLastControllers(); // once for each input frame

// Linked machines have windows of different shapes, so they send each other where on the menus' stage the
// pointer is, in 1/2047 of its size.
InputPointer FE_pointerOnStage(InputPointer pointer);

// Whether a pointer that the menus follow moves or clicks in the present input frame, which they haven't
// taken yet.
bool FE_isPointerActive();
// Returns the number of events that the player's input has caused.
int KIVINTEGRATION_Input();
void FE_sendKey(MenuKey key, MenuSource source);
Button::Mask FE_buttonOf(MenuKey key); // none for keys that no button sends

// The aids for testers in input_aids.cpp. Each does nothing unless its setting is on.
void FE_runInputAids(std::uint16_t buttons);
void KIVINTEGRATION_gremlinStep(bool playerHasActed); // random input for soak runs
