// The pairs of colours in which plain banners exist, for sides that have no banners of their own. Colours are
// ids of the kits' colour table; 0 stands for white.
#pragma once

#include <array>

using BannerColours = std::array<int, 2>;
inline constexpr BannerColours kBannerColourPairs[] = {
    {0, 0},  {0, 10}, {0, 14}, {0, 16}, {0, 18}, {0, 19}, {0, 2},  {0, 23}, {0, 32},
    {0, 34}, {0, 39}, {0, 41}, {0, 48}, {0, 5},  {0, 51}, {0, 56}, {0, 57}, {0, 59},
    {0, 60}, {0, 61}, {0, 62}, {10, 2}, {14, 2}, {19, 2}, {2, 2},  {6, 2}};
