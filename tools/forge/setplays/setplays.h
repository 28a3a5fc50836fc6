// Lays the templates of content/setplays out as the game's set plays.
#pragma once

#include "ai/player/set_piece/play_format.h"
#include "forge/forge.h"
#include "forge/settings/pitch_size.h"

namespace Forge
{

struct SetPlaySources
{
    PitchSize pitch;
    std::set<std::string, std::less<>> moves;
    std::function<std::string(const std::string& file)> readText;
};

struct CompiledSetPlay
{
    SetPlayEntry entry;
    std::vector<std::byte> member; // not packed
};

// Returns the template's play for each of its locations. Throws an Error for a play that the game could not
// use.
std::vector<CompiledSetPlay> compileSetPlays(const std::string& file, const SetPlaySources& sources);

} // namespace Forge
