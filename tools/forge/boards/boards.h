// The solid things around the pitch, for the formats that make them collide and that draw them.
#pragma once

#include "forge/forge.h"
#include "system/vector.h"

#include <map>

namespace Forge
{

inline constexpr const char* kBoardsSource = "content/stadiums/boards.txt"; // list it among the sources

struct BoardBox
{
    Vector3 lowest, highest; // units
};

// Returns the boxes by the stadium's number. Those of 0 serve every stadium that has none of its own.
std::map<int, std::vector<BoardBox>> readBoardBoxes(const std::string& text);

} // namespace Forge
