// The zones into which the ground before each goal is divided for free kicks. A foul in a zone is taken from
// the zone's centre, and the zone decides which rehearsed set plays can be used.
#pragma once

#include "system/vector.h"

#include <array>
#include <cstdint>
#include <optional>

// From the wing towards the middle. The numbers are those of the set-play situations.
enum class ZoneKind : std::uint8_t
{
    wing = 1,
    channel = 2,
    central = 3,
    beforeGoal = 8 // a direct shot; no set play is rehearsed here
};

// One record stands for four mirrored rectangles, one in each quarter of the pitch. Edges belong to the zone.
struct PitchZone
{
    int location = 0;             // 0..12, its place in the table
    float outerX = 0, outerZ = 0; // the corner that is farthest from the centre spot
    float width = 0, depth = 0;
    ZoneKind kind = ZoneKind::wing;
    float setPlayChance = 0; // 0..1, that a foul here leads to a rehearsed play
};

inline constexpr int kPitchZones = 13;
// Returns the zones of the match's pitch.
std::array<PitchZone, kPitchZones> AI_pitchZones();
std::array<PitchZone, kPitchZones> AI_pitchZones(float halfWidth, float halfLength);

// Returns the first zone that holds the position.
std::optional<PitchZone> AI_pitchZoneAt(Vector3 position);
// Returns the set-play situation at the position: the zone's kind, with 1, 2, 3 turned into 6, 5, 4 on the
// wing where x and z have opposite signs. Returns 0 outside all zones.
int AI_pitchZoneKind(Vector3 position);
// Returns the centre of the zone that holds the position, in the same quarter of the pitch.
std::optional<Vector3> AI_pitchZoneCentre(Vector3 position);

// For situations 4 to 6 both x values are negative, and minX is still the one nearer to the middle.
struct ZoneExtent
{
    float minX, maxX, minZ, maxZ;
};
// Returns the bounding box, in the half at +z, of all zones of a situation 1..6.
ZoneExtent AI_pitchZoneExtent(int situation);
