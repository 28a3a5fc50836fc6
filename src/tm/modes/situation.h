// A match that begins in the middle: with a period, the time left in it, a score and cards. The match reads
// all of it from the settings SITUATION/….
#pragma once

#include <array>

namespace TM
{

struct SituationCreator
{
    int half = 0;                                           // 0 to 3, extra time included
    int timeLeft = 0;                                       // minutes: up to 45, in extra time 15
    int tieMode = 0;                                        // as OPTIONS/TIEMODE
    std::array<int, 2> scores{}, yellowCards{}, redCards{}; // by team

    // Stores each value that is in its range. The others stay as they were.
    void apply() const;
    static void leave(); // the next match begins at its beginning
};

} // namespace TM
