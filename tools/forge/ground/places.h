// The places in a stadium where the match's effects and the spectators' flags appear. They are found in the
// building itself, so that they fit every ground.
#pragma once

#include "forge/ground/baking.h"

namespace Forge::Ground
{

enum class FlagSide
{
    either,
    home,
    away
};
struct FlagPlace
{
    Vector3 foot;
    FlagSide side;
};

// In metres.
struct Places
{
    std::vector<FlagPlace> flags;
    std::vector<Vector3> flashes;  // of cameras in the crowd, at the spectators' heads
    std::array<Vector3, 3> flares; // white, red and blue
    std::vector<LampGroup> lamps;
};
Places findPlaces(const Building& building, const Design& design);

// Returns the places of all grounds by the numbers of their models, of which each has four. A format that
// calls this lists kGroundFolder, kPitchSettings and kBoardsSource among its sources.
std::map<int, Places> readAllPlaces(const Place& place);

// The contents of sleN.loc, flsN.loc and flrN.loc. `light` holds the brightness of each flag's place.
std::string writeFlagPlaces(const Places& places, std::span<const Vector3> light);
std::string writePoints(std::span<const Vector3> points);

} // namespace Forge::Ground
