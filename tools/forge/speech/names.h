// How players' names are spoken: respelt so that the voice, which knows English alone, says them about right.
// content/speech/names.txt holds the rules.
#pragma once

#include "forge/forge.h"

#include <map>

namespace Forge
{

struct PlayerToName
{
    int id = 0;
    std::string name;   // as it is written
    std::string spoken; // as the voice is to read it
};

// All players of the database, by id.
std::vector<PlayerToName> readPlayersToName(const Place& place);

} // namespace Forge
