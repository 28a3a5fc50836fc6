// Compiles camera placements from text (content/cameras/README.md) to the files of the placement library.
#pragma once

#include "forge/settings/pitch_size.h"

#include <cstddef>
#include <string>
#include <vector>

namespace Forge
{

// Throws an Error that names `source` and the line.
std::vector<std::byte> compileCameras(const std::string& text, const std::string& source, PitchSize pitch);

} // namespace Forge
