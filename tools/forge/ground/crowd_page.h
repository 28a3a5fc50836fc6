// The layout of a page of spectators, on which `forge spectators` and the stands agree.
#pragma once

namespace Forge::Ground
{

inline constexpr int kCrowdColumns = 16, kCrowdLines = 2; // cells, with one person each
inline constexpr float kSeatWidth = 0.54f;                // metres: the width of a cell
inline constexpr float kCrowdCellHeight = 1.7f;           // metres, with room for raised arms

enum class CrowdLine
{
    supporters, // most of them wear their side's colour
    neutrals
};

} // namespace Forge::Ground
