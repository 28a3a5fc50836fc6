// Tells the player for whom the game waits, and what else the link has to say, over the picture.
#pragma once

#include "comm/core.h"

// Draws one picture, if there is a screen and none is being drawn. Main thread only.
void COMM_showWaiting(const Comm::Waiting& waiting);
// Stands on the next pictures for six seconds.
void COMM_showMessage(std::string_view text);
std::string COMM_takeMessage(); // for a screen that shows it itself; empty if there is none
// The names of the machines, one bit each, such as "Upstairs, machine 3".
std::string COMM_listMachines(std::uint8_t machines);
