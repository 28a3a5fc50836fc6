// The program from its start to its end.
#pragma once

#include <string>
#include <vector>

// Brings everything up in its order. What must be undone is on the shutdown list.
void GAME_init(std::vector<std::string> commandLine);
// Front end and match by turns, until somebody quits.
void GAME_main();
