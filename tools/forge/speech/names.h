// How the names of players and sides are spoken by a voice that knows English alone.
// content/speech/names.txt holds the rules.
#pragma once

#include "forge/forge.h"

#include <map>

namespace Forge
{

struct NameToSpeak
{
    int id = 0;
    std::string name;   // as it is written
    std::string spoken; // as the voice is to read it: an English text, or phonemes (speaker.h)
};

// All players of the database, by id.
std::vector<NameToSpeak> readPlayersToName(const Place& place);
// All sides, by id.
std::vector<NameToSpeak> readSidesToName(const Place& place);

} // namespace Forge
