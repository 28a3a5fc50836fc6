// Plays every cut-scene at both ends and for both sides, and judges casting, staging and camera.
#pragma once

#include <string>
#include <vector>

namespace Lab
{

bool checkScenes(const std::vector<std::string>& settings);

} // namespace Lab
