// Packs a compiled movie as the game loads it.
#pragma once

#include "forge/movie/compile.h"

namespace Forge::Movie
{

// Returns the archive with the movie's two images, its shapes and its bitmaps.
std::vector<std::byte> archiveOf(const std::string& movie, const Sources& sources);

} // namespace Forge::Movie
