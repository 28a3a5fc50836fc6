// Which screen the menus show when they come up. The movie "global" asks for it with "game_state".
#pragma once

#include <string>

inline std::string FE_nextScreen;        // empty for the main menu; "game_state" consumes it
inline bool FE_firstStateRequest = true; // the program's first request leads to the title
