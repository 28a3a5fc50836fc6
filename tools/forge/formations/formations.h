// Makes the archive of formations from the three texts of content/formations, which say how they are written.
#pragma once

#include <cstddef>
#include <string>
#include <vector>

namespace Forge
{

struct FormationTexts
{
    std::string folder; // for messages
    std::string names, roles, formations;
};

// Throws an Error that names file and line.
std::vector<std::byte> compileFormations(const FormationTexts& texts);

} // namespace Forge
