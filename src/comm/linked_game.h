// The program's link to other machines, and its joints with input, clock and match.
#pragma once

#include "comm/core.h"

// The first call starts the network and the exchange of packets, which go on until the program ends.
Comm::Core& COMM_get();
bool COMM_isUsed(); // whether it was called

// From now on every step of menus and match waits for the input of all machines.
void COMM_beginLinkedGame();
void COMM_endLinkedGame();
bool COMM_isInLinkedGame(); // also when the others have left and this machine plays on

// Whether the player wants to wait no longer: Escape is held, or the window was closed.
bool COMM_isWaitingEnded();
