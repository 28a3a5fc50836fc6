// Makes competition scripts from the texts in content/competitions/. README.md there says how they are
// written.
#pragma once

#include "forge/forge.h"

namespace Forge
{

// Returns the file that the game reads: all competitions of one source.
std::vector<std::byte> compileCompetitions(const Place& place, const std::string& source);

} // namespace Forge
