#include "forge/light/light.h"

#include "forge/method/statements.h"
#include "forge/motion/skeleton.h"
#include "forge/text/lines.h"
#include "system/angle.h"

namespace Forge
{

namespace
{

constexpr Vector3 kStraightUp = {0, 1, 0};

float brightnessOf(Vector3 colour)
{
    return VEC3_dot(colour, {0.3f, 0.59f, 0.11f});
}

// Returns a paler colour of the same hue, of brightness 1. Eye and camera adapt to most of a light's colour.
Vector3 tintOf(Vector3 colour)
{
    constexpr float kSaturationKept = 0.35f;
    const Vector3 white = {1, 1, 1};
    const float brightness = brightnessOf(colour);
    return brightness > 0 ? white + (colour / brightness - white) * kSaturationKept : white;
}

Vector3 evaluateColour(const IrradianceBlock& block, Vector3 normal)
{
    const Vector4 value = IRRAD_evaluateBlock(block, normal);
    return {value.x, value.y, value.z};
}

// Adds a light from one direction. With c the cosine between normal and light, the quadratic polynomial that
// is nearest to max(c, 0) is 3/32 + c/2 + 15/32 c².
void addDirectedLight(IrradianceBlock& block, Vector3 towards, Vector3 colour)
{
    constexpr float kConstant = 3.0f / 32, kLinear = 0.5f, kSquare = 15.0f / 32;
    const auto [x, y, z] = towards;
    const float terms[] = {kConstant,           kSquare * x * x,     kSquare * y * y,     kSquare * z * z,
                           2 * kSquare * x * y, 2 * kSquare * x * z, 2 * kSquare * y * z, kLinear * x,
                           kLinear * y,         kLinear * z};
    for (std::size_t i = 0; i < block.size(); ++i)
        block[i] = {block[i].x + colour.x * terms[i], block[i].y + colour.y * terms[i],
                    block[i].z + colour.z * terms[i], 0};
}

Vector3 directionOf(float headingTurns, float height)
{
    const SineCosine heading = MATH_sincos(headingTurns);
    const float level = std::sqrt(1 - height * height);
    return {heading.sine * level, height, heading.cosine * level};
}

void readLightStatement(const MethodStatement& statement, MatchLight& light)
{
    const auto number = [&](std::size_t index) { return statement.number<float>(index); };
    const auto vector = [&](std::size_t first) {
        return Vector3{number(first), number(first + 1), number(first + 2)};
    };
    const auto is = [&](std::string_view keyword, std::size_t numbers)
    {
        if (statement.keyword() == keyword)
            statement.expectWords(1 + numbers);
        return statement.keyword() == keyword;
    };
    constexpr float kSunDistance = 1e9f, kDegreesPerTurn = 360, kFullByte = 255;
    if (is("sky", 6))
    {
        light.skyTop = vector(1) / kFullByte;
        light.skyHorizon = vector(4) / kFullByte;
    }
    else if (is("grass", 3))
        light.grass = vector(1) / kFullByte;
    else if (is("sun", 5))
        light.keys.push_back(
            {directionOf(number(1) / kDegreesPerTurn, MATH_sincos(number(2) / kDegreesPerTurn).sine) *
                 kSunDistance,
             vector(3)});
    else if (is("lamp", 6))
        light.keys.push_back({vector(1) * Motion::kUnitsPerMetre, vector(4)});
    else if (is("fill", 1))
        light.fill = number(1);
    else if (is("shade", 1))
        light.shade = number(1);
    else if (is("rim", 1))
        light.rim = number(1);
    else
        throw Error("'" + statement.keyword() + "' is no statement of a light");
}

IrradianceFile irradianceFileOf(const MatchLight& light)
{
    IrradianceFile file = {.x0 = -1500, .x1 = 1500, .z0 = -2400, .z2 = 2400, .rimShadowBias = 0.4f};
    auto zone = file.zoneBlocks.begin();
    for (const float x : {file.x0, file.x1})
        for (const float z : {file.z0, file.z1, file.z2})
            *zone++ = light.lightAt({x, 0, z});

    // In view space the rim light is 2z² short of its strength, so it begins 45 degrees from the line of
    // sight. It is stronger above than below.
    constexpr std::size_t kConstant = 0, kZSquared = 3, kY = 8;
    file.baseBlock[kConstant].w = 0.75f * light.rim;
    file.baseBlock[kZSquared].w = -2 * light.rim;
    file.baseBlock[kY].w = 0.25f * light.rim;

    // The shade replaces most of the light by an even one in the sky's tint, so some modelling stays.
    constexpr float kReplacedShare = 0.7f;
    const Vector3 open = evaluateColour(light.lightAt({}), kStraightUp);
    const Vector3 shaded = tintOf(light.skyTop + light.skyHorizon) * (light.shade * brightnessOf(open));
    file.shadowToneDown = light.shade < 1 ? kReplacedShare : 0;
    file.shadowScale = (shaded - open * (1 - kReplacedShare)) / kReplacedShare;
    return file;
}

// Three lights stand for all: one from the first key light, and two from behind and beside it.
StadiumLightSets lightSetsOf(const MatchLight& light)
{
    constexpr float kKeyShare = 0.75f, kOthersShare = 0.45f;
    const Vector3 key = light.keys.front().directionFrom({});
    const IrradianceBlock block = light.lightAt({});
    StadiumLightSet open = {{key, {-key.x, key.y, -key.z}, VEC3_normalize({-key.z, key.y, key.x})}};
    for (std::size_t i = 0; i < open.directions.size(); ++i)
        open.colours[i] = evaluateColour(block, open.directions[i]) * (i ? kOthersShare : kKeyShare);
    open.colours.back() = evaluateColour(block, -kStraightUp);

    StadiumLightSet shaded = open;
    for (std::size_t i = 0; i < open.directions.size(); ++i)
        shaded.colours[i] = open.colours[i] * light.shade;
    return {shaded, open};
}

void buildLights(const Place& place)
{
    const auto lights = readLights(place);
    for (std::size_t code = 0; code < lights.size(); ++code)
    {
        place.write("data/i_xx_" + std::to_string(code) + ".irr",
                    IRRAD_writeFile(irradianceFileOf(lights[code])));
        place.write(std::string("data/direct_") + kLightNames[code].letters + ".ini",
                    LIGHTS_writeSets(lightSetsOf(lights[code])));
    }
    place.write("data/baked.ini", LIGHTS_writeSets(lightSetsOf(lights.front())));
}

const Registration kLightFormat({.name = "light",
                                 .summary = "irradiance and light sets for the six lights of a match",
                                 .sources = {std::string(kLightFolder)},
                                 .build = buildLights});

} // namespace

// Floodlights are aimed so that they light the pitch evenly, so a lamp falls off far more slowly than a bulb.
Vector3 KeyLight::colourAt(Vector3 point) const
{
    return colour * std::sqrt(VEC3_length(place) / VEC3_distance(place, point));
}

IrradianceBlock MatchLight::fillLight() const
{
    // Bands of equal height have equal areas. A sphere of an even colour gives that colour, with the
    // weight 4 spread over its samples.
    constexpr int kBands = 32, kSectors = 8;
    constexpr float kWeight = 4.0f / (kBands * kSectors), kBounce = 0.8f;
    IrradianceBlock block = {};
    for (int band = 0; band < kBands; ++band)
    {
        const float height = (float(band) + 0.5f) * 2 / kBands - 1;
        const Vector3 colour = height > 0 ? tintOf(skyHorizon + (skyTop - skyHorizon) * height) * fill
                                          : tintOf(grass) * (kBounce * brightnessOf(grass));
        for (int sector = 0; sector < kSectors; ++sector)
            addDirectedLight(block, directionOf(float(sector) / kSectors, height), colour * kWeight);
    }
    return block;
}

IrradianceBlock MatchLight::lightAt(Vector3 point) const
{
    IrradianceBlock block = fillLight();
    for (const KeyLight& key : keys)
        addDirectedLight(block, key.directionFrom(point), key.colourAt(point));
    return block;
}

std::array<MatchLight, std::size(kLightNames)> readLights(const Place& place)
{
    const std::string source = "content/lights/lights.txt";
    std::array<MatchLight, std::size(kLightNames)> lights;
    MatchLight* light = nullptr;
    forEachLine(place, source,
                [&](const std::vector<std::string>& words)
                {
                    const MethodStatement statement = {words, 0};
                    if (statement.keyword() == "light")
                        light = lights.data() + (&lookUpNamed(kLightNames, statement.word(1), "light") -
                                                 std::begin(kLightNames));
                    else if (light)
                        readLightStatement(statement, *light);
                    else
                        throw Error("'" + statement.keyword() + "' stands outside a light");
                });
    for (std::size_t code = 0; code < lights.size(); ++code)
        if (lights[code].keys.empty())
            throw Error(source + ": the light " + kLightNames[code].name + " has no sun and no lamp");
    return lights;
}

} // namespace Forge
