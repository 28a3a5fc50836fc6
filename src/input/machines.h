// Which of the linked machines is which; their numbers are those of the blocks in an input frame. Without a
// link there is only machine 0. Main thread only.
#pragma once

#include "input/frame.h"

#include <array>

inline int INPUTSYS_thisMachine = 0; // the one that this program runs on
inline int FE_menuMachine = 0;       // the one whose buttons and pointer the menus follow

// The controller that was used last at each machine, in the menus or in the match: 0 is the keyboard with the
// mouse, the pads are numbered without gaps. Captions name the keys or buttons of this one.
inline std::array<int, kMachines> FE_lastControllers{};
