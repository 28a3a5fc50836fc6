// Rates a player with one number from 0 to 100. The weights of his skills depend on his position: tackling
// doesn't count for a striker.
#pragma once

namespace DB
{

enum class PositionClass : std::int8_t
{
    none = -1, // not in the match squad
    keeper,
    sweeper,
    rightBack,
    centreBack,
    leftBack,
    defensiveMidfielder,
    rightMidfielder,
    centreMidfielder,
    leftMidfielder,
    attackingMidfielder,
    striker,
    substitute,
};

// Takes a position number of the line-up: 0 to 31 are places on the pitch, 32 is the bench. 33 to 37 return
// none; 36 and 37 belong to the bench in some matches only.
PositionClass PositionClassOf(int position);

// The player's attributes, each from 1 to 100.
struct RatedSkills
{
    int ballControl = 0, dribbling = 0, handling = 0, heading = 0, longBalls = 0, marking = 0, passing = 0,
        reflexes = 0, rushing = 0, shotAccuracy = 0, shotPower = 0, tackling = 0;
};

int OverallRating(const RatedSkills& skills, PositionClass position); // -1 for none and for substitutes

} // namespace DB
