// Which of the linked machines is which; their numbers are those of the blocks in an input frame. Without a
// link there is only machine 0. Main thread only.
#pragma once

inline int INPUTSYS_thisMachine = 0; // the one that this program runs on
inline int FE_menuMachine = 0;       // the one whose buttons and pointer the menus follow
