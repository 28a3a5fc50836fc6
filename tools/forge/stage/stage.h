// The scene compiler. README.md describes the language.
#pragma once

#include <cstddef>
#include <string_view>
#include <vector>

namespace Forge
{

// Returns the scene file. Throws an Error that names the source and the line.
std::vector<std::byte> compileStage(std::string_view text, std::string_view source);

} // namespace Forge
