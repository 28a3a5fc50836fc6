// What stands around the stands: floodlight masts, stair towers, houses, office towers, trees and hills.

#include "forge/ground/bay.h"
#include "forge/model/surfaces.h"
#include "system/angle.h"

namespace Forge::Ground
{

namespace
{

void addMast(Building& building, const Design& design, Vector3 foot)
{
    constexpr float kHeadWidth = 9, kLampSize = 1.5f, kTilt = 0.3f;
    constexpr int kLampRows = 4;
    const Vector3 top = foot + Vector3{0, design.mastHeight, 0};
    building.addPlain(
        wallPiece("X"),
        loft({{top, 0.7f, 0.7f}, {mix(top, foot, 0.5f), 1.2f, 1.2f}, {foot, 1.7f, 1.7f}}, {.sides = 8}),
        design.steel);
    // The vector side is ahead turned a quarter in the ground plane, so the panel spans 9 m from
    // -side to +side. One step is a row of lamps, 1.5 m up and 0.45 m towards the pitch, so the
    // head leans over.
    const Vector3 ahead = VEC3_normalize(-foot), side = Vector3{ahead.z, 0, -ahead.x} * (kHeadWidth / 2);
    const Vector3 step = (Vector3{0, 1, 0} + ahead * kTilt) * kLampSize;
    const auto panel = [&](Vector3 bottom, float rows, Vector3 facing, Vector3 colour)
    {
        return Face{{bottom + step * rows - side, bottom + step * rows + side, bottom + side, bottom - side},
                    facing,
                    colour};
    };
    const Vector3 base = top + ahead * 0.3f - step;
    building.add(wallPiece("X"), panel(base, kLampRows, -ahead, design.steel * 0.6f).show(Band::cladding));
    building.lamps.push_back({base + step * (kLampRows / 2.0f), 2.5f * kHeadWidth}); // four rows together
    // The rows lie in the plane of the cladding above but face the pitch. Six lamps of 1.5 m fit
    // in the 9 m, and 6 / 16 = 0.375 goes to show as the width.
    for (int row = 0; row < kLampRows; ++row)
        building.add(wallPiece("X", Finish::lamp), panel(base + step * float(row), 1, ahead, grey(1))
                                                       .show(Band::lamps, kHeadWidth / kLampSize / 16));
}

Mesh terraceOfHouses(Dice& dice)
{
    constexpr Vector3 kBricks[] = {rgb(0xA8664E), rgb(0x94604C), rgb(0xD8CDB4), rgb(0xB98562)};
    constexpr Vector3 kTiles[] = {rgb(0x55565E), rgb(0x7A4636), rgb(0x47484C)};
    constexpr float kMetresOfBand = 40;
    // Braces fix the order of the draws: first the length of 15, 20 or 25 m, then the height.
    const Vector3 size = {5.0f * float(3 + dice.below(3)), dice.between(6, 9), 9};
    const Vector3 bricks = dice.oneOf(kBricks), tiles = dice.oneOf(kTiles);
    Mesh house = storeys(size, 1, Band::house, kMetresOfBand, bricks);
    const float x = size.x / 2, z = size.z / 2, ridge = size.y + 3.5f;
    for (const float side : {-1.0f, 1.0f})
    {
        house.append(Face{{{{-x, ridge, 0}, {x, ridge, 0}, {x, size.y, side * z}, {-x, size.y, side * z}}},
                          {0, 1, 0},
                          tiles}
                         .show(Band::roofSheet)
                         .mesh());
        // The gable ends in an edge of 0.2 m instead of a point, so the face keeps four distinct
        // corners.
        house.append(Face{{{{side * x, ridge, -0.1f},
                            {side * x, ridge, 0.1f},
                            {side * x, size.y, z},
                            {side * x, size.y, -z}}},
                          {side, 0, 0},
                          bricks * 0.8f}
                         .show(Band::plain)
                         .mesh());
    }
    return house;
}

Mesh officeTower(Dice& dice)
{
    constexpr Vector3 kFronts[] = {rgb(0xC9CDD2), rgb(0x9FB2C4), rgb(0xD2C6B0)};
    constexpr float kMetresOfBand = 96, kBandHeight = 14;
    // The inner draw gives 0 to 5 and sets the range of the outer one. That makes 3 to 8 bands, or
    // 42 to 112 m, with low towers far more frequent: 3 bands come up in about 41 of 100 draws, 8
    // in about 3.
    const int bands = 3 + dice.below(1 + dice.below(6));
    return storeys({dice.between(18, 44), kBandHeight * float(bands), dice.between(18, 26)}, bands,
                   Band::offices, kMetresOfBand, dice.oneOf(kFronts));
}

// One upright sheet, since trees are seen only from the stadium.
Mesh treeSheet(Dice& dice, float height, float half, Vector3 tint)
{
    // This is 0 or 0.5 and picks the half of the texture that the coordinates below span.
    const float kind = float(dice.below(2)) / 2;
    return Face{{{{-half, height, 0}, {half, height, 0}, {half, 0, 0}, {-half, 0, 0}}},
                {0, 0, 1},
                tint,
                {kind, 0.01f},
                {kind + 0.5f, 0.98f}}
        .mesh()
        .forEachVertex(
            [](MeshVertex& vertex) {
                vertex.normal = {0, 0.8f, 0.6f};
            });
}

Mesh tree(Dice& dice)
{
    const float height = dice.between(11, 21);
    return treeSheet(dice, height, height * dice.between(0.42f, 0.58f),
                     {dice.between(0.75f, 1.1f), dice.between(0.85f, 1.05f), dice.between(0.75f, 1)});
}

Mesh cypress(Dice& dice)
{
    const float height = dice.between(14, 24);
    return treeSheet(dice, height, height * 0.13f, Vector3{0.6f, 0.72f, 0.62f} * dice.between(0.85f, 1.1f));
}

// A ring of hills behind everything. They are highest away from the cameras. They begin at the height of the
// pitch, which writes no depth: from a low camera, anything lower would cover its far end.
void addHills(Building& building, const Design& design)
{
    constexpr float kDistance = 300, kTextureRepeats = 10;
    constexpr int kColumns = 80, kRows = 3;
    const float top = design.slopes == Slopes::wooded ? 0.01f : 0.51f;
    Mesh hills =
        grid(kColumns, kRows,
             [&](MeshVertex& vertex)
             {
                 const auto [u, v] = vertex.uv;
                 const SineCosine way = MATH_sincos(u);
                 // The noise is taken on a circle, so that the ring closes.
                 const float ridge = 0.62f + 0.38f * layeredNoise(way.sine * 2.3f, way.cosine * 2.3f, 4,
                                                                  std::uint32_t(design.number));
                 // The last factor is 1 towards -x and falls to 0.6 towards +x, the side of the
                 // main cameras. The floor of 0.15 keeps the ring from vanishing where the noise
                 // is low.
                 const float height = design.hillHeight * std::max(ridge, 0.15f) * (0.8f - 0.2f * way.sine);
                 const float distance = kDistance - 60 * v;
                 // The crest, v = 0, lies 300 m out, and the foot, v = 1, 240 m out at height 0.
                 // The square makes the slope bulge: a third of the way down it still has 8/9 of
                 // its height.
                 vertex.position = {way.sine * distance, height * (1 - v * v), way.cosine * distance};
                 // The texture goes round a whole number of times, so its ends meet where the ring
                 // closes.
                 vertex.uv = {u * kTextureRepeats, top + 0.48f * v};
             });
    // Rows of hills stand behind each other, so the slope takes more light from above than it would alone.
    hills.flip().smoothNormals().forEachVertex(
        [](MeshVertex& vertex) {
            vertex.normal = VEC3_normalize(vertex.normal + Vector3{0, 0.8f, 0});
        });
    building.structure[{cullGroup("X"), "Baked", "hill", Finish::outside}].append(hills);
}

// Round stair towers outside the corners.
void addDrum(Building& building, const Design& design, Vector3 foot)
{
    constexpr int kSides = 12;
    constexpr float kRadius = 7, kStorey = 4;
    const int count = int(design.drumHeight / kStorey);
    const auto corner = [&](int side, float height)
    {
        const SineCosine way = MATH_sincos(float(side) / kSides);
        return foot + Vector3{way.sine * kRadius, height, way.cosine * kRadius};
    };
    // Each panel is a parallelogram whose lower edge climbs 4 / 12 m. Side 11 of storey 0 thus
    // ends at 4 m, just where side 0 of storey 1 begins, and the walls form one unbroken spiral.
    for (int side = 0; side < kSides; ++side)
        for (int storey = 0; storey < count; ++storey)
        {
            // The ramps climb a storey in one round.
            const float left = (float(storey) + float(side) / kSides) * kStorey,
                        right = left + kStorey / kSides;
            // A panel shows a quarter of the band and starts a quarter further on than its
            // neighbour, so twelve sides show it three times and the pattern closes.
            building.add(wallPiece("X"),
                         Face{{corner(side, left + kStorey), corner(side + 1, right + kStorey),
                               corner(side + 1, right), corner(side, left)},
                              corner(side, 0) - foot,
                              design.walls}
                             .show(Band::concourse, 0.25f, float(side) / 4));
        }
    building.addPlain(
        wallPiece("X"),
        loft({{foot + Vector3{0, design.drumHeight + 5, 0}, 0, 0},
              {foot + Vector3{0, design.drumHeight + 3.5f, 0}, 2 * kRadius + 2, 2 * kRadius + 2},
              {foot + Vector3{0, design.drumHeight + 2, 0}, 2 * kRadius + 2, 2 * kRadius + 2}},
             {.sides = kSides}),
        design.roofs);
}

// A painted wooden fence, with a rail for those who lean on it.
void addFence(Building& building, const Design& design, Vector3 front)
{
    const float height = design.fenceHeight;
    const Vector3 corners[] = {
        {front.x, 0, -front.z}, {front.x, 0, front.z}, {-front.x, 0, front.z}, {-front.x, 0, -front.z}};
    for (std::size_t side = 0; side < 4; ++side)
    {
        // Consecutive corners bound one side. Their sum points from the centre to the middle of
        // that side, so its negative makes the fence face the pitch.
        const Vector3 from = corners[side], to = corners[(side + 1) % 4], rise = {0, height, 0};
        Face fence = {{from + rise, to + rise, to, from}, -(from + to), design.walls};
        fence.columns = 8;
        building.addBothSides(wallPiece("X"),
                              fence.show(Band::cladding, VEC3_distance(from, to) / kBayLength));
    }
}

} // namespace

// Builds the four walls of a box that stands on y = 0, centred on the origin, without roof or
// floor. The height is divided by count, which must be at least 1.
Mesh storeys(Vector3 size, int count, Band band, float metresOfBand, Vector3 colour)
{
    const Vector3 corners[] = {{-size.x / 2, 0, size.z / 2},
                               {size.x / 2, 0, size.z / 2},
                               {size.x / 2, 0, -size.z / 2},
                               {-size.x / 2, 0, -size.z / 2}};
    const Vector3 rise = {0, size.y / float(count), 0};
    Mesh walls;
    for (std::size_t side = 0; side < 4; ++side)
        for (int storey = 0; storey < count; ++storey)
        {
            const Vector3 left = corners[side] + rise * float(storey),
                          right = corners[(side + 1) % 4] + rise * float(storey);
            // The pattern starts 1/8 of the band further on for each wall and 3/8 for each storey,
            // so up to eight storeys of a wall all start differently and equal windows do not line
            // up.
            walls.append(
                Face{
                    {left + rise, right + rise, right, left}, corners[side] + corners[(side + 1) % 4], colour}
                    .show(band, VEC3_distance(left, right) / metresOfBand, float(side + 3 * storey) / 8)
                    .mesh());
        }
    return walls;
}

// A height or count of 0 in the design leaves that kind of thing out. The building's depth must be
// set before the call, since the places depend on it.
void addSurroundings(Building& building, const Design& design, const Lawn& lawn)
{
    const Vector3 front = {lawn.halfWidth + design.sideGap, 0, lawn.halfLength + design.endGap};
    if (design.mastHeight > 0)
    {
        const bool openCorners = design.stands[1].tiers.empty();
        // Along the diagonal, a distance d adds about 0.71 d to x and to z, so 0.75 of the depth
        // reaches behind the stands. A rounded corner brings their back nearer, hence the last
        // term. Depth 40 and radius 20 give 30 + 3 - 5 = 28 m.
        const float beyond = openCorners ? 5 : building.depth * 0.75f + 3 - design.cornerRadius * 0.25f;
        for (const float x : {-1.0f, 1.0f})
            for (const float z : {-1.0f, 1.0f})
                addMast(building, design, {x * (front.x + beyond), 0, z * (front.z + beyond)});
    }

    if (design.drumHeight > 0)
        for (const float x : {-1.0f, 1.0f})
            for (const float z : {-1.0f, 1.0f})
            {
                const float beyond = building.depth * 0.72f + 9 - design.cornerRadius * 0.28f;
                addDrum(building, design, {x * (front.x + beyond), 0, z * (front.z + beyond)});
            }
    if (design.fenceHeight > 0)
        addFence(building, design, front);
    if (design.hillHeight > 0)
        addHills(building, design);

    // Things stand evenly round the stadium and face it, between these distances from the stands' backs. None
    // stands where the main cameras do.
    Dice dice(std::uint32_t(design.number));
    // All calls draw from one sequence seeded with the design's number, so a design gets the same
    // surroundings each time. Reordering the calls, or adding a draw to a maker, changes what is
    // scattered afterwards.
    const auto scatter =
        [&](int count, float nearest, float farthest, const Piece& piece, Mesh (*make)(Dice&))
    {
        for (int i = 0; i < count; ++i)
        {
            // Each thing uses at most the first 0.8 of its own sector, so neighbours keep a gap:
            // of ten, number 3 lies between 0.30 and 0.38 turns.
            const float turns = (float(i) + dice.between(0, 0.8f)) / float(count);
            const SineCosine way = MATH_sincos(turns);
            // The second term is the way from the centre to the edge of the stands' rectangle.
            // With half sides of 80 and 100 m, an eighth of a turn gives 1 / (0.707 / 80) = 113 m,
            // the point (80, 80).
            const float distance = dice.between(nearest, farthest) +
                                   1 / std::max(std::fabs(way.sine) / (front.x + building.depth),
                                                std::fabs(way.cosine) / (front.z + building.depth));
            const Vector3 place = Vector3{way.sine, 0, way.cosine} * distance;
            constexpr float kCamerasReach = 65;
            // A thing in the cameras' strip is dropped, not moved, so fewer than count may stand.
            // The mesh must be turned while still at the origin; the extra half turn makes its +z
            // side look back at the centre.
            if (place.x < 0 || place.x > lawn.halfWidth + kCamerasReach ||
                std::fabs(place.z) > lawn.halfLength)
                building.structure[piece].append(make(dice).turn(turns + 0.5f).move(place));
        }
    };
    const Piece trees = {cullGroup("X"), "CutOut", "tree", Finish::outside};
    scatter(design.houses, 18, 55, wallPiece("X", Finish::outside), terraceOfHouses);
    scatter(design.towers, 90, 190, wallPiece("X", Finish::outside), officeTower);
    scatter(design.cypresses, 5, 70, trees, cypress);
    scatter(design.trees / 4, 4, 30, trees, tree);
    scatter(design.trees - design.trees / 4, 55, 75, trees, tree);
}

} // namespace Forge::Ground
