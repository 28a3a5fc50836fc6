// What lies flat on the ground: grass, track, lines and the stadium's shadow. Each function returns a packed
// file. None of the models writes depth, so they are drawn first and in this order.
#pragma once

#include "forge/ground/baking.h"

namespace Forge::Ground
{

// What the models of one ground are made from.
struct Site
{
    const Methods& methods;
    const Design& design;
    const Lawn& lawn;
    const Occluders &occluders, &glass;
};

enum class Blades
{
    without,
    with
};
std::vector<std::byte> makePitch(const Site& site, const MatchLight& light, LightCode code, Blades blades);
std::vector<std::byte> makeLines(const Site& site, const MatchLight& light, LightCode code);

struct ShadowFiles
{
    std::vector<std::byte> model;
    std::vector<std::byte> coverageMap; // the same shadow, for the light on people and the ball
};
ShadowFiles makeShadow(const Site& site, const MatchLight& light, LightCode code);

} // namespace Forge::Ground
