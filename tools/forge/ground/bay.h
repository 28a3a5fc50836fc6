// A bay is a stand's piece from one aisle to the next. Its section is drawn with the pitch on the left.
#pragma once

#include "forge/ground/building.h"

namespace Forge::Ground
{

inline constexpr Vector3 kUp = {0, 1, 0};
inline constexpr float kBayLength = 14;
inline constexpr float kFasciaHeight = 1.7f; // of an upper tier's front, and of the roof's edge

// A place of the section: how far it lies behind the stand's front, and above the ground.
struct Spot
{
    float out, up;
};

struct Bay
{
    // Its two ends on the front line: the left one, as seen from the pitch, first.
    std::array<Vector3, 2> ends, outwards;
    int number;

    Vector3 at(float along, Spot spot) const
    {
        return mix(ends[0] + outwards[0] * spot.out, ends[1] + outwards[1] * spot.out, along) + kUp * spot.up;
    }
    float lengthAt(float out) const { return VEC3_distance(at(0, {out, 0}), at(1, {out, 0})); }
    Vector3 inwards() const { return -VEC3_normalize(outwards[0] + outwards[1]); }
    // A face between two spots, whose front is to the left on the way from the bottom to the top as the
    // section is drawn with the pitch on the left.
    Face face(Spot top, Spot bottom, Vector3 colour, float from = 0, float to = 1) const
    {
        return {{at(from, top), at(to, top), at(to, bottom), at(from, bottom)},
                inwards() * (top.up - bottom.up) + kUp * (top.out - bottom.out),
                colour};
    }
};

// What rises above the first tier on the cameras' side would hide the play.
inline std::string_view sectorTag(std::size_t sector, bool isHigh)
{
    return isHigh && sector == kCameraSector ? "L" : kSectorTags[sector];
}

struct BandLook
{
    Band band;
    Vector3 colour;
    int rows = 1; // more of them give finer light
};
// Adds a wall along the bay in whole halves of the stripe, so that no word or window is cut.
void addBand(Building& building, Dice& dice, const Bay& bay, const Piece& piece, Spot top, Spot bottom,
             BandLook look);

struct Roof
{
    const Design& design;
    const RoofDesign& shape;
    std::size_t sector;
    Spot eaves; // the top of the back wall

    Spot at(float share) const // from 0 at the back to 1 at the front
    {
        return {eaves.out * (1 - shape.cover * share),
                eaves.up + shape.rise * share + shape.vault * 4 * share * (1 - share)};
    }
};
// Covers the stand that consists of these bays.
void addRoof(Building& building, const Roof& roof, std::span<const Bay> bays);

} // namespace Forge::Ground
