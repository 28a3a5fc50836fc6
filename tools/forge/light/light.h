// The six lights of a match as content/lights/ describes them. `forge light` turns them into the files that
// light people and the ball; generators use them to bake the same light into vertices.
#pragma once

#include "forge/forge.h"
#include "render/format/light_files.h"

namespace Forge
{

// Colours are red, green and blue in x, y and z, where 1 is full brightness.
struct KeyLight
{
    Vector3 place; // in units; the sun lies very far away
    Vector3 colour;

    Vector3 directionFrom(Vector3 point) const { return VEC3_normalize(place - point); }
    Vector3 colourAt(Vector3 point) const;
};

struct MatchLight
{
    Vector3 skyTop, skyHorizon, grass;
    float fill = 0;
    std::vector<KeyLight> keys;
    float shade = 1; // the share of the light that stays in the stadium's shadow
    float rim = 0;

    // These return blocks for IRRAD_evaluateBlock.
    IrradianceBlock fillLight() const; // from the sky and the grass alone
    IrradianceBlock lightAt(Vector3 point) const;
};

inline constexpr std::string_view kLightFolder = "content/lights";

// Returns the lights by their code. A format that calls this lists kLightFolder among its sources.
std::array<MatchLight, std::size(kLightNames)> readLights(const Place& place);

} // namespace Forge
