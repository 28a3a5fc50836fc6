// Which controller plays for which side, and for which profile, as the menus remember it between matches.
#pragma once

#include <array>

struct FeControllerSide
{
    static constexpr int kHome = 0, kAway = 1, kNone = 2;
    static constexpr int kNoProfile = 2;

    int position = kNone;
    int profile = kNoProfile;
};
inline std::array<FeControllerSide, 8> FE_controllerSides;

// Everybody goes to the other side, as between the two legs of a tie.
inline void FE_flipSides()
{
    for (FeControllerSide& controller : FE_controllerSides)
        if (controller.position == FeControllerSide::kHome || controller.position == FeControllerSide::kAway)
            controller.position = 1 - controller.position;
}
