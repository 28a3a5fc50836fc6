// Compiles the HUD's layout from text (content/hud/README.md).
#pragma once

#include <cstddef>
#include <string_view>
#include <vector>

namespace Forge
{

// Throws an Error that names `source` and the line.
std::vector<std::byte> compileHud(std::string_view text, std::string_view source);

} // namespace Forge
