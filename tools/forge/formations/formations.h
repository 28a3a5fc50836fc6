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
    std::string settings; // holds FIELD_WIDTH and FIELD_LENGTH, the pitch to which the points are stretched
};

// Throws an Error that names file and line.
std::vector<std::byte> compileFormations(const FormationTexts& texts);

} // namespace Forge
