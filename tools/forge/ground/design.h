// A stadium as content/grounds describes it; the README there explains each figure. Lengths are metres.
#pragma once

#include "forge/ground/art.h"

#include <array>

namespace Forge::Ground
{

inline constexpr std::string_view kGroundFolder = "content/grounds";

// The sides and corners, in their order round the pitch. South is +x, where the cameras stand, and east +z.
inline constexpr std::array<std::string_view, 8> kSectorNames = {"S", "SE", "E", "NE", "N", "NW", "W", "SW"};
inline constexpr std::size_t kCameraSector = 0, kHomeEndSector = 2, kVisitorsSector = 6;

struct TierDesign
{
    int rows = 0;
    float slope = 0;    // rise over depth
    float lift = 0;     // of the first row, above the ground or the last row of the tier below
    float overhang = 0; // how far the tier reaches over the one below
    Vector3 seats;

    bool operator==(const TierDesign&) const = default;
};

struct RoofDesign
{
    float cover = 0;     // the share of the stand's depth; 0 for no roof
    float clearance = 0; // above the last row
    float rise = 0;      // from the back to the front
    float glass = 0;     // the share of its depth, from the front, that lets the sun through
    float vault = 0;     // how high its section is arched
    float bow = 0;       // how much higher it lies in the middle of the stand than at its ends
    float tents = 0;     // how high the peaks are into which it is drawn up, one for each bay
};

struct StandDesign
{
    std::vector<TierDesign> tiers; // none if the sector is open
    RoofDesign roof;
    float archHeight = 0;  // of a steel arch above the roof's edge
    float pylonHeight = 0; // of the masts behind the stand from which its roof hangs
    bool hasLamps = false, hasGirder = false, hasScreen = false;
};

// The rows of the texture "hill".
enum class Slopes
{
    wooded,
    rocky
};

enum class LandmarkKind
{
    belfry,
    minster,
    crane,
    tower
};
inline constexpr std::array<std::string_view, 4> kLandmarkNames = {"belfry", "minster", "crane", "tower"};
struct Landmark
{
    LandmarkKind kind;
    float turns;    // from +z towards +x
    float distance; // from the centre spot
    float height;
};

struct Design
{
    int number = 0;
    float sideGap = 0, endGap = 0, cornerRadius = 0;
    Vector3 walls = grey(0.7f), steel = grey(0.8f), roofs = steel, track = grey(0.3f);
    float attendance = 1;
    float mastHeight = 0;
    float drumHeight = 0;  // of the round stair towers at the corners
    float fenceHeight = 0; // round a ground without stands
    int houses = 0, trees = 0, cypresses = 0, towers = 0;
    float hillHeight = 0;
    Slopes slopes = Slopes::wooded;
    std::vector<Landmark> landmarks;
    std::array<StandDesign, kSectorNames.size()> stands;
};

// Throws an Error that names the file and the line.
Design readDesign(const Place& place, const std::string& source);

} // namespace Forge::Ground
