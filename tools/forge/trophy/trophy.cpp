// forge trophy: the cups that winners lift. Each is named after its number in the match's set-up.

#include "forge/ground/baking.h"
#include "forge/model/surfaces.h"
#include "system/angle.h"

namespace Forge::Ground
{

namespace
{

struct Cup
{
    int number;
    Vector3 metal;
    float height; // of the bowl's rim, in metres
};
constexpr Cup kCups[] = {{200, {1.15f, 1.18f, 1.25f}, 0.46f}, // the usual one, of silver
                         {666, {1.7f, 1.25f, 0.45f}, 0.72f}}; // the championship's, of gold

// A bowl on a stem, from the bottom of its inside over the rim and down to the plinth.
Mesh bowlAndStem(float height)
{
    const auto ring = [&](float share, float width) {
        return LoftRing{{0, share * height, 0}, width, width};
    };
    return loft({ring(0.62f, 0), ring(0.7f, 0.12f), ring(0.98f, 0.2f), ring(1, 0.215f), ring(0.97f, 0.212f),
                 ring(0.74f, 0.17f), ring(0.58f, 0.07f), ring(0.5f, 0.032f), ring(0.46f, 0.05f),
                 ring(0.42f, 0.03f), ring(0.3f, 0.045f), ring(0.24f, 0.13f)},
                {.sides = 24, .steps = 3, .parallelRings = true});
}

Mesh handle(float height, float side)
{
    constexpr int kPieces = 10;
    std::vector<Vector3> path;
    for (int i = 0; i <= kPieces; ++i)
    {
        const float share = float(i) / kPieces;
        const SineCosine bend = MATH_sincos(share / 2);
        path.push_back({side * (std::lerp(0.1f, 0.06f, share) + 0.07f * bend.sine),
                        height * std::lerp(0.94f, 0.66f, share), 0});
    }
    return sweep(circleSection(0.009f, 8), path, {.up = {0, 0, 1}, .creaseDegrees = 90});
}

ModelSource makeCup(const Cup& cup)
{
    Mesh metal = bowlAndStem(cup.height);
    for (const float side : {-1.0f, 1.0f})
        metal.append(handle(cup.height, side));
    metal.tint(opaque(cup.metal));
    const float top = 0.24f * cup.height;
    const Mesh plinth =
        loft({{{0, top, 0}, 0, 0}, {{0, top, 0}, 0.15f, 0.15f}, {{}, 0.17f, 0.17f}, {{}, 0, 0}},
             {.sides = 24})
            .smoothNormals(40)
            .tint(opaque(rgb(0x30241C)));
    return {"trophy", {{metal.append(plinth).scale(kMetre), {"Irradiance", {{"Texture", {"cup"}}}}}}};
}

// Polished metal: bright and dark streaks that run down, as if the ground were reflected.
Picture paintMetal()
{
    return paintPixels(128, 16,
                       [](float u, float)
                       {
                           const float streaks =
                               MATH_sincos(3 * u).cosine + 0.5f * MATH_sincos(7 * u + 0.2f).cosine;
                           return toPixel(grey(0.68f + 0.2f * streaks));
                       });
}

void buildTrophies(const Place& place)
{
    const Methods methods = readMethods(place);
    for (const Cup& cup : kCups)
        place.write("data/ground/trophy_" + std::to_string(cup.number) + ".o",
                    packModel(methods, makeCup(cup)));
    writeGroundFile(place, "trophy.fsh", writeShapeFile(std::array{makePage("cup", paintMetal())}));
}

const Registration kTrophyFormat({.name = "trophy",
                                  .summary = "the cups that winners lift",
                                  .sources = {std::string(kMethodFolder)},
                                  .build = buildTrophies});

} // namespace

} // namespace Forge::Ground
