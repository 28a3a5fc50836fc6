// What the online services are told about a match between two machines.
#pragma once

#include <array>

namespace Comm
{

struct OnlineMatchRecord
{
    struct Side
    {
        int team = 0; // its id
        int score = 0, shots = 0;
        int passing = 0; // percent of the passes that arrive
        int corners = 0, offsides = 0;
        int penaltyKicks = 0, goldenGoals = 0; // goals from the spot, and one that has ended the match
        int possession = 0;                    // percent
        int tackles = 0, fouls = 0, yellowCards = 0, redCards = 0;
        bool left = false; // its player, before the end
    };
    std::array<Side, 2> sides; // of machine 0 and machine 1
    int skill = 0;             // OPTIONS/DIFFICULTY_LEVEL
    int frameRate = 0;         // steps a second
    int gameTime = 0;          // seconds on the match's clock
};

} // namespace Comm
