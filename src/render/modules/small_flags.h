// The flags that supporters wave. RMFLAG, their render module, is called by the scene.
#pragma once

#include "system/vector.h"

#include <cstdint>
#include <string_view>
#include <vector>

// At scene load: asks for the ground's places, and hands them out to the two sides when they arrive.
void RMFLAG_requestLocations(std::uint32_t seed);

struct FlagLocation
{
    Vector3 position;
    int side = 0; // 1 home, 2 away, 0 either
    float light = 1;
};
// Returns the lines that have three or seven numbers, at most 25.
std::vector<FlagLocation> RMFLAG_parseLocations(std::string_view text);
