// The menu over a running match: opened and closed by the match's events for its screens, left by the
// commands of the pause and of the final whistle (match_menu_commands.cpp).
#pragma once

#include "match/core/presentation.h"

#include <optional>

struct MatchMenuState
{
    MatchScreen kind = MatchScreen::pause; // why the menu was opened
    int pauses = 0, allowedPauses = 0;     // in an online match
    int controller = -1;                   // the one that has paused the match; -1 for none
    int pulledController = 0;              // the number of the one that was unplugged, from 1; 0 for none
    bool isOpen = false;
};
inline MatchMenuState FE_matchMenu;

void FE_restartMatchMenu(); // from its first screen, for another machine

// Goes on with the match. The screen that was shown decides how (match/flow/screens.cpp).
void FE_resumeMatch();
// Leaves the match for the front end.
void FE_closePauseMenu();
