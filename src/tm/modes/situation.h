// A match that doesn't begin at the kick-off, but with a given period, time, score and cards. The settings
// SITUATION/… pass these to the match.
#pragma once

#include <array>

namespace TM
{

struct SituationCreator
{
    int half = 0;                                           // 0 to 3, extra time included
    int timeLeft = 0;                                       // in minutes: up to 45, in extra time up to 15
    int tieMode = 0;                                        // a TieMode
    std::array<int, 2> scores{}, yellowCards{}, redCards{}; // by team

    // Writes the values to the settings. Those that are out of range are left out.
    void apply() const;
    static void leave(); // makes the next match begin at its kick-off
};

} // namespace TM
