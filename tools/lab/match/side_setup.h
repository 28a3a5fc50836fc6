// What lab gives each side of a match of its own, which the game never does.
#pragma once

#include "lab/lab.h"

#include <array>
#include <string>

namespace Lab
{

struct SideSetup
{
    static constexpr int kAsUsual = -1;

    // By side; kAsUsual leaves the value as it is.
    std::array<int, 2> levels{kAsUsual, kAsUsual};  // of difficulty, 0 to 3
    std::array<int, 2> attacks{kAsUsual, kAsUsual}; // 0 dribbles, 1 plays long balls, 2 passes
    int missing = 0; // players of the home side who are sent off before the match begins

    // Reads --levels, --attacks and --missing. Returns nothing, and prints why, if they make no sense.
    static std::optional<SideSetup> parse(const Arguments& arguments);
    std::string asOptions() const; // each with a space before it

    void applyBeforeStart() const;
    void applyBeforeFirstPeriod() const;
};

inline constexpr Option kLevelsOption{"--levels A,B", "a level of difficulty for each side, 0 to 3"},
    kAttacksOption{"--attacks A,B", "a way to attack for each side: 0 dribbles, 1 long balls, 2 passes"},
    kMissingOption{"--missing N", "players of the home side who are sent off before the match begins"};

} // namespace Lab
