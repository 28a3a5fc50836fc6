// The scene compiler. README.md describes the language.
#pragma once

#include <cstddef>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace Forge
{

using ReadStageText = std::function<std::string(const std::string& source)>;

// Returns the scene file. `read` is called for the files that the text includes. Throws an Error that names
// the source and the line.
std::vector<std::byte> compileStage(std::string_view text, std::string_view source,
                                    const ReadStageText& read = {});

} // namespace Forge
