// Single tall buildings on the skyline, by which a ground's city is known.

#include "forge/ground/building.h"
#include "forge/model/surfaces.h"
#include "system/angle.h"

namespace Forge::Ground
{

namespace
{

constexpr Vector3 kSlate = rgb(0x4A4E5A), kSandstone = rgb(0xC08C74), kBrick = rgb(0xA4583C);

// Four sides that meet in a point.
Mesh spire(Vector3 foot, float width, float height, Vector3 colour)
{
    Mesh sides = loft({{foot + Vector3{0, height, 0}, 0, 0}, {foot, width, width}}, {.sides = 4});
    // Both corners of the UV range are this one point, so the whole spire shows a single spot of
    // the plain band and gets its colour from the tint alone. The half keeps that spot in the
    // middle of the band, away from its neighbours.
    const Uv middle = {0.5f, (float(Band::plain) + 0.5f) / float(Band::count)};
    // The spire is turned about the origin after it was placed, so a foot off the vertical axis
    // would swing round it. Callers keep x and z of the foot at 0.
    return sides.turn(0.125f).fitUv(middle, middle).tint({colour.x, colour.y, colour.z, 1});
}

// Here `foot` is the height of the base above the ground, not a point as in spire().
Mesh stage(float width, float foot, float height, int count, Band band, Vector3 colour)
{
    return storeys({width, height, width}, count, band, width * 2, colour).move({0, foot, 0});
}

// A square tower of brick with a light stage for its bells.
Mesh belfry(float height)
{
    // The parts' shares of the height add up to 1, and each foot is the sum of the shares below
    // it. With a height of 70, the shaft ends at 43.4, the ledge at 46.9, the bell stage at 56 and
    // the spire at 70.
    const float width = height / 7;
    Mesh tower = stage(width, 0, height * 0.62f, 7, Band::house, kBrick * 1.15f);
    tower.append(stage(width * 1.15f, height * 0.62f, height * 0.05f, 1, Band::concrete, rgb(0xE4D8BC)));
    tower.append(stage(width * 0.85f, height * 0.67f, height * 0.13f, 1, Band::concourse, rgb(0xE4D8BC)));
    return tower.append(spire({0, height * 0.8f, 0}, width * 1.3f, height * 0.2f, kSlate));
}

// A long nave with one spire at its end.
Mesh minster(float height)
{
    const float width = height / 6, nave = height * 0.28f;
    Mesh church = stage(width, 0, height * 0.5f, 5, Band::concourse, kSandstone);
    church.append(
        stage(width * 0.62f, height * 0.5f, height * 0.14f, 2, Band::concourse, kSandstone * 0.95f));
    church.append(spire({0, height * 0.64f, 0}, width * 0.8f, height * 0.36f, kSandstone * 0.85f));
    // For a width of 10 the nave is 30 long and centred at x = 20, so it begins at x = 5, flush
    // with the tower's face.
    church.append(storeys({width * 3, nave, width * 1.1f}, 2, Band::concourse, width * 2, kSandstone)
                      .move({width * 2, 0, 0}));
    // Only the slope on the +z side is built. Its eaves reach 0.7 widths from the ridge line while
    // the nave's wall stands at 0.55, so the roof overhangs.
    const Vector3 from = {width * 0.5f, nave, width * 0.7f}, along = {width * 3, 0, 0},
                  ridge = {width * 0.5f, nave + width * 0.9f, 0};
    return church.append(Face{{ridge, ridge + along, from + along, from}, {0, 1, 1}, rgb(0x5C7A6C)}
                             .show(Band::roofSheet)
                             .mesh());
}

// A gantry of a shipyard, painted yellow.
Mesh crane(float height)
{
    constexpr Vector3 kPaint = rgb(0xE0A818);
    const float reach = height * 0.9f, leg = height / 14;
    Mesh gantry =
        storeys({leg, height * 0.85f, leg}, 1, Band::cladding, 14, kPaint).move({-reach * 0.4f, 0, 0});
    gantry.append(
        storeys({leg, height * 0.85f, leg}, 1, Band::cladding, 14, kPaint).move({reach * 0.4f, 0, 0}));
    gantry.append(storeys({reach * 1.3f, leg * 1.3f, leg * 1.4f}, 1, Band::cladding, 14, kPaint * 0.95f)
                      .move({0, height * 0.85f, 0}));
    // The cabin stands on the beam, so the crane's top is at 1.05 times `height`.
    return gantry.append(storeys({leg * 1.6f, leg * 1.5f, leg * 1.5f}, 1, Band::offices, 20, rgb(0xD8D8D4))
                             .move({reach * 0.2f, height * 0.85f + leg * 1.3f, 0}));
}

Mesh tower(float height)
{
    // One storey for each 14 of height, rounded down: 90 gives 6, while 20 would give 1 and is
    // raised to 2.
    Mesh block = storeys({height / 4, height, height / 5}, std::max(2, int(height / 14)), Band::offices, 96,
                         rgb(0x8FA4B8));
    return block.append(storeys({height / 5, height / 12, height / 6}, 1, Band::cladding, 14, rgb(0xC8CCD0))
                            .move({0, height, 0}));
}

} // namespace

void addLandmarks(Building& building, const Design& design)
{
    constexpr Mesh (*kMakers[])(float) = {belfry, minster, crane, tower}; // by LandmarkKind
    for (const Landmark& landmark : design.landmarks)
    {
        const SineCosine way = MATH_sincos(landmark.turns);
        Mesh mesh = kMakers[std::size_t(landmark.kind)](landmark.height);
        // The mesh must be turned before it is moved, or the turn would also swing its position.
        // At turns = 0 it stands on +z, and the half turn makes its +z side face the origin, with
        // 0.04 of a turn more to set it slightly askew.
        building.structure[wallPiece("X", Finish::outside)].append(
            mesh.turn(landmark.turns + 0.5f + 0.04f)
                .move(Vector3{way.sine, 0, way.cosine} * landmark.distance));
    }
}

} // namespace Forge::Ground
