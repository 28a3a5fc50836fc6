// The sky: a picture for each light, and the dome that shows it.
#pragma once

#include "forge/ground/baking.h"

namespace Forge::Ground
{

NamedShape paintSky(const MatchLight& light, LightCode code);
// Returns a packed file. The dome lies round the origin, and the game moves it with the camera.
std::vector<std::byte> makeSkyDome(const Methods& methods, LightCode code);
// Returns the text of scfxN.txt: fog, film grain, the glow of the night's sky, and how often the grain
// repeats across the screen.
std::string describeScreenEffects(const MatchLight& light, LightCode code);

} // namespace Forge::Ground
