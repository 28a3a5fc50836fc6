// The render module RMCLOCK keeps the texts of the score and the clock for the HUD. They follow the match
// set-up while the clock is shown.
#pragma once

#include "system/text.h"

#include <array>

struct ScoreClockTexts
{
    std::array<WideString, 2> teams;
    std::string time;                  // "5:07"
    std::string addedTime;             // "+1:30"
    std::array<std::string, 2> scores; // two characters each, with a blank in front of a single digit
    std::string combined = "00 - 00";  // seven characters, with the dash in the middle
    bool scoreChanged = false;         // in the last update
};
const ScoreClockTexts& RMCLOCK_getTexts();
