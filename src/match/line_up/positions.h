// What a line-up position code says about a player's place in the formation.
#pragma once

#include <array>
#include <cstdint>

enum class PositionGroup : std::uint8_t
{
    goalkeeper,
    defence,
    midfield,
    attack
};
inline constexpr int kPositionGroups = 4;

// Codes beyond the pitch's, which include those of the substitute keepers, count as goalkeepers.
constexpr PositionGroup LINEUP_groupOf(int position)
{
    constexpr int lastDefender = 8, lastMidfielder = 25, lastForward = 31;
    if (position <= 0 || position > lastForward)
        return PositionGroup::goalkeeper;
    if (position <= lastDefender)
        return PositionGroup::defence;
    return position <= lastMidfielder ? PositionGroup::midfield : PositionGroup::attack;
}

// Returns the lane across the pitch: 0 and 4 are the flanks, 2 is the centre.
constexpr int LINEUP_laneOf(int position)
{
    constexpr std::array<std::uint8_t, 32> lanes = {2, 2, 0, 0, 1, 2, 3, 4, 4, 0, 1, 2, 3, 4, 0, 0,
                                                    1, 2, 3, 4, 4, 0, 1, 2, 3, 4, 1, 2, 3, 1, 2, 3};
    return position >= 0 && position < int(lanes.size()) ? lanes[position] : lanes[0];
}

constexpr bool LINEUP_isOnFlank(int position)
{
    return LINEUP_laneOf(position) == 0 || LINEUP_laneOf(position) == 4;
}
