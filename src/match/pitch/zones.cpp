#include "match/pitch/zones.h"

#include "match/core/match.h"

// Here the outer corners are distances from the touch line and the goal line.
static constexpr PitchZone kZonesFromCornerFlag[kPitchZones] = {
    {0, 0, 0, 1092, 432, ZoneKind::wing, 1},
    {1, 0, 432, 576, 432, ZoneKind::wing, 0.8f},
    {2, 0, 864, 576, 768, ZoneKind::channel, 0.8f},
    {3, 0, 1632, 1092, 480, ZoneKind::channel, 0.8f},
    {4, 576, 432, 516, 432, ZoneKind::wing, 0.8f},
    {5, 576, 864, 516, 384, ZoneKind::channel, 0.7f},
    {6, 576, 1248, 516, 384, ZoneKind::channel, 0.8f},
    {7, 1092, 864, 528, 384, ZoneKind::beforeGoal, 0},
    {8, 1620, 864, 537.6f, 384, ZoneKind::beforeGoal, 0},
    {9, 1092, 1248, 528, 384, ZoneKind::central, 0.5f},
    {10, 1620, 1248, 537.6f, 384, ZoneKind::central, 0.5f},
    {11, 1092, 1632, 528, 480, ZoneKind::central, 0.5f},
    {12, 1620, 1632, 537.6f, 480, ZoneKind::central, 0.5f},
};

// A situation and its mirror image on the other wing add up to this.
static constexpr int kMirroredSituationSum = 7;

std::array<PitchZone, kPitchZones> AI_pitchZones()
{
    return AI_pitchZones(match().pitch.halfWidth, match().pitch.halfLength);
}

std::array<PitchZone, kPitchZones> AI_pitchZones(float halfWidth, float halfLength)
{
    std::array zones = std::to_array(kZonesFromCornerFlag);
    for (PitchZone& zone : zones)
    {
        zone.outerX = halfWidth - zone.outerX;
        zone.outerZ = halfLength - zone.outerZ;
    }
    return zones;
}

std::optional<PitchZone> AI_pitchZoneAt(Vector3 position)
{
    const float x = std::fabs(position.x), z = std::fabs(position.z);
    for (const PitchZone& zone : AI_pitchZones())
        if (x <= zone.outerX && x >= zone.outerX - zone.width && z <= zone.outerZ &&
            z >= zone.outerZ - zone.depth)
            return zone;
    return {};
}

int AI_pitchZoneKind(Vector3 position)
{
    const auto zone = AI_pitchZoneAt(position);
    if (!zone)
        return 0;
    const bool mirrored = zone->kind != ZoneKind::beforeGoal && position.x * position.z < 0;
    return mirrored ? kMirroredSituationSum - int(zone->kind) : int(zone->kind);
}

std::optional<Vector3> AI_pitchZoneCentre(Vector3 position)
{
    const auto zone = AI_pitchZoneAt(position);
    if (!zone)
        return {};
    const float x = zone->outerX - zone->width / 2, z = zone->outerZ - zone->depth / 2;
    return Vector3{position.x < 0 ? -x : x, 0, position.z < 0 ? -z : z};
}

ZoneExtent AI_pitchZoneExtent(int situation)
{
    const bool mirrored = situation > int(ZoneKind::central);
    const ZoneKind kind = ZoneKind(mirrored ? kMirroredSituationSum - situation : situation);
    ZoneExtent box{match().pitch.halfWidth, 0, match().pitch.length, 0};
    for (const PitchZone& zone : AI_pitchZones())
        if (zone.kind == kind)
            box = {std::min(box.minX, zone.outerX - zone.width), std::max(box.maxX, zone.outerX),
                   std::min(box.minZ, zone.outerZ - zone.depth), std::max(box.maxZ, zone.outerZ)};
    return mirrored ? ZoneExtent{-box.minX, -box.maxX, box.minZ, box.maxZ} : box;
}
