// Tells the player for whom the game waits, over the last picture.
#pragma once

#include "comm/core.h"

// Draws one picture, if there is a screen and none is being drawn. Main thread only.
void COMM_showWaiting(const Comm::Waiting& waiting);
// The names of the machines, one bit each, such as "Upstairs, machine 3".
std::string COMM_listMachines(std::uint8_t machines);
