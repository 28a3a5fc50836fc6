// One clip, made as its recipe says: key poses, the run before and after them, turns, feet and ball.
#pragma once

#include "forge/motion/recipe.h"

namespace Motion
{

Recording recordingOf(const Body& body, const Recipe& recipe);

} // namespace Motion
