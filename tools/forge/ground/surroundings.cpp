// What stands around the stands: floodlight masts, houses, office towers and trees.

#include "forge/ground/building.h"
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
    building.lamps.push_back({base + step * (kLampRows / 2.0f), kHeadWidth});
    for (int row = 0; row < kLampRows; ++row)
        building.add(wallPiece("X", Finish::lamp), panel(base + step * float(row), 1, ahead, grey(1))
                                                       .show(Band::lamps, kHeadWidth / kLampSize / 16));
}

// Returns four walls round the origin, with a stripe of the texture for each storey.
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
            walls.append(
                Face{
                    {left + rise, right + rise, right, left}, corners[side] + corners[(side + 1) % 4], colour}
                    .show(band, VEC3_distance(left, right) / metresOfBand, float(side + 3 * storey) / 8)
                    .mesh());
        }
    return walls;
}

Mesh terraceOfHouses(Dice& dice)
{
    constexpr Vector3 kBricks[] = {rgb(0xA8664E), rgb(0x94604C), rgb(0xD8CDB4), rgb(0xB98562)};
    constexpr Vector3 kTiles[] = {rgb(0x55565E), rgb(0x7A4636), rgb(0x47484C)};
    constexpr float kMetresOfBand = 40;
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
    const int bands = 3 + dice.below(1 + dice.below(6));
    return storeys({dice.between(18, 44), kBandHeight * float(bands), dice.between(18, 26)}, bands,
                   Band::offices, kMetresOfBand, dice.oneOf(kFronts));
}

// One upright sheet, since trees are seen only from the stadium.
Mesh tree(Dice& dice)
{
    const float height = dice.between(11, 21), half = height * dice.between(0.42f, 0.58f);
    const float kind = float(dice.below(2)) / 2;
    const Vector3 tint = {dice.between(0.75f, 1.1f), dice.between(0.85f, 1.05f), dice.between(0.75f, 1)};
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

} // namespace

void addSurroundings(Building& building, const Design& design, const Lawn& lawn)
{
    const Vector3 front = {lawn.halfWidth + design.sideGap, 0, lawn.halfLength + design.endGap};
    if (design.mastHeight > 0)
    {
        const bool openCorners = design.stands[1].tiers.empty();
        const float beyond = openCorners ? 5 : building.depth * 0.75f + 3 - design.cornerRadius * 0.25f;
        for (const float x : {-1.0f, 1.0f})
            for (const float z : {-1.0f, 1.0f})
                addMast(building, design, {x * (front.x + beyond), 0, z * (front.z + beyond)});
    }

    // Things stand evenly round the stadium and face it, between these distances from the stands' backs. None
    // stands where the main cameras do.
    Dice dice(std::uint32_t(design.number));
    const auto scatter =
        [&](int count, float nearest, float farthest, const Piece& piece, Mesh (*make)(Dice&))
    {
        for (int i = 0; i < count; ++i)
        {
            const float turns = (float(i) + dice.between(0, 0.8f)) / float(count);
            const SineCosine way = MATH_sincos(turns);
            const float distance = dice.between(nearest, farthest) +
                                   1 / std::max(std::fabs(way.sine) / (front.x + building.depth),
                                                std::fabs(way.cosine) / (front.z + building.depth));
            const Vector3 place = Vector3{way.sine, 0, way.cosine} * distance;
            constexpr float kCamerasReach = 65;
            if (place.x < 0 || place.x > lawn.halfWidth + kCamerasReach ||
                std::fabs(place.z) > lawn.halfLength)
                building.structure[piece].append(make(dice).turn(turns + 0.5f).move(place));
        }
    };
    const Piece trees = {cullGroup("X"), "CutOut", "tree", Finish::outside};
    scatter(design.houses, 18, 55, wallPiece("X", Finish::outside), terraceOfHouses);
    scatter(design.towers, 90, 190, wallPiece("X", Finish::outside), officeTower);
    scatter(design.trees / 4, 4, 30, trees, tree);
    scatter(design.trees - design.trees / 4, 55, 75, trees, tree);
}

} // namespace Forge::Ground
