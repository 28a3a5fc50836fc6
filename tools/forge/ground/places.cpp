#include "forge/ground/places.h"

namespace Forge::Ground
{

namespace
{

constexpr std::size_t kHomeFlags = 15, kAwayFlags = 10, kFlashes = 600;
constexpr int kMostTries = 4000;

// Returns the place at the feet of a spectator on the strip.
Vector3 somebodyOn(const CrowdStrip& strip, Dice& dice)
{
    return mix(strip.from, strip.to, (float(dice.below(strip.people)) + 0.5f) / float(strip.people));
}

// Adds places of spectators for whom `wanted` is true, at least `distance` apart, until there are `count`.
void chooseFlags(Places& places, const std::vector<CrowdStrip>& strips, Dice& dice, FlagSide side,
                 std::size_t count, const std::function<bool(const CrowdStrip&)>& wanted)
{
    float distance = 7;
    for (std::size_t found = 0; found < count; distance *= 0.7f)
        for (int i = 0; i < kMostTries && found < count; ++i)
            if (const CrowdStrip& strip = dice.oneOf(strips); wanted(strip) || distance < 0.1f)
            {
                const Vector3 foot = somebodyOn(strip, dice);
                if (std::ranges::all_of(places.flags, [&](const FlagPlace& other)
                                        { return VEC3_distance(other.foot, foot) >= distance; }))
                {
                    places.flags.push_back({foot, side});
                    ++found;
                }
            }
}

void addNumbers(std::string& text, Vector3 numbers)
{
    text += std::to_string(numbers.x) + " " + std::to_string(numbers.y) + " " + std::to_string(numbers.z);
}

// Returns the place of a spectator for whom `wanted` is true, where the smoke hides no flag if that can be.
Vector3 findTorch(const Places& places, const std::vector<CrowdStrip>& strips, Dice& dice,
                  const std::function<bool(const CrowdStrip&)>& wanted)
{
    constexpr float kRoomForSmoke = 6;
    for (int i = 0; i < kMostTries; ++i)
        if (const CrowdStrip& strip = dice.oneOf(strips); wanted(strip))
        {
            const Vector3 feet = somebodyOn(strip, dice);
            if (std::ranges::all_of(places.flags, [&](const FlagPlace& flag)
                                    { return VEC3_distance(flag.foot, feet) > kRoomForSmoke; }))
                return feet;
        }
    return somebodyOn(dice.oneOf(strips), dice);
}

// Location files are in hundreds of units.
Vector3 fileUnits(Vector3 metres)
{
    return metres * (kMetre / 100);
}

} // namespace

Places findPlaces(const Building& building, const Design& design)
{
    constexpr float kCameraHeight = 1.4f, kTorchHeight = 2;
    const std::vector<CrowdStrip>& strips = building.strips;
    if (strips.empty())
        throw Error("the ground " + std::to_string(design.number) + " has no spectators");
    Dice dice(std::uint32_t(design.number) * 3);
    Places places = {.lamps = building.lamps};

    // Flags stand low, where the cameras look most. The main camera doesn't see the near stand.
    const std::function<bool(const CrowdStrip&)> isHomeFan = [](const CrowdStrip& strip)
    { return strip.sector != kVisitorsSector && strip.sector != kCameraSector && !strip.isHigh; };
    const std::function<bool(const CrowdStrip&)> isVisitor = [](const CrowdStrip& strip)
    { return strip.sector == kVisitorsSector && !strip.isHigh; };
    chooseFlags(places, strips, dice, FlagSide::home, kHomeFlags, isHomeFan);
    chooseFlags(places, strips, dice, FlagSide::away, kAwayFlags, isVisitor);

    while (places.flashes.size() < kFlashes)
        places.flashes.push_back(somebodyOn(dice.oneOf(strips), dice) + Vector3{0, kCameraHeight, 0});
    // Torches burn among the keenest: one with the visitors, two with the home supporters.
    for (std::size_t i = 0; i < places.flares.size(); ++i)
        places.flares[i] =
            findTorch(places, strips, dice, i == 0 ? isVisitor : isHomeFan) + Vector3{0, kTorchHeight, 0};
    return places;
}

std::map<int, Places> readAllPlaces(const Place& place)
{
    std::map<int, Places> all;
    for (const std::string& source : place.list(kGroundFolder, ".ground"))
    {
        const Design design = readDesign(place, source);
        all[design.number] = findPlaces(raiseBuilding(place, design), design);
    }
    return all;
}

std::string writeFlagPlaces(const Places& places, std::span<const Vector3> light)
{
    std::string text;
    for (std::size_t i = 0; i < places.flags.size(); ++i)
    {
        const FlagPlace& flag = places.flags[i];
        // Thin cloth also glows with the light behind it.
        constexpr float kGlow = 1.6f;
        const auto shine = [](float value) { return std::clamp(value * kGlow, 0.0f, 1.0f); };
        addNumbers(text, fileUnits(flag.foot));
        text += " " + std::to_string(int(flag.side)) + " ";
        addNumbers(text, {shine(light[i].x), shine(light[i].y), shine(light[i].z)});
        text += '\n';
    }
    return text;
}

std::string writePoints(std::span<const Vector3> points)
{
    std::string text;
    for (const Vector3 point : points)
    {
        addNumbers(text, fileUnits(point));
        text += '\n';
    }
    return text;
}

} // namespace Forge::Ground
