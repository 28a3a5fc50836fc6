// What a player is worth as one number from 0 to 100. It depends on where he plays: nobody asks a striker
// whether he can tackle.
#pragma once

namespace DB
{

enum class PositionClass : std::int8_t
{
    none = -1, // reserves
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

// Of a place on the pitch (0 to 31) or the bench (32). Whether 36 and 37 sit on the bench depends on the
// match: they count as none.
PositionClass PositionClassOf(int position);

// Attributes, 1 to 100.
struct RatedSkills
{
    int ballControl = 0, dribbling = 0, handling = 0, heading = 0, longBalls = 0, marking = 0, passing = 0,
        reflexes = 0, rushing = 0, shotAccuracy = 0, shotPower = 0, tackling = 0;
};

int OverallRating(const RatedSkills& skills, PositionClass position); // -1 for none and for substitutes

} // namespace DB
