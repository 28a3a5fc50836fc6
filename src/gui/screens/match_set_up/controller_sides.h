// Which controller plays for which side, and for which profile, as the menus remember it between matches.
#pragma once

#include <array>
#include <cstdint>

struct FeControllerSide
{
    static constexpr int kHome = 0, kAway = 1, kNone = 2;
    static constexpr std::uint64_t kGuest = 0;

    int position = kNone;
    std::uint64_t profileId = kGuest; // stays right when another profile is added or deleted
};
inline std::array<FeControllerSide, 8> FE_controllerSides;

// Everybody goes to the other side, as between the two legs of a tie.
inline void FE_flipSides()
{
    for (FeControllerSide& controller : FE_controllerSides)
        if (controller.position == FeControllerSide::kHome || controller.position == FeControllerSide::kAway)
            controller.position = 1 - controller.position;
}
