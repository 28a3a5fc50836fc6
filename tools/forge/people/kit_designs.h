// What every kit looks like: its colours from the database's tables, its pattern from
// content/people/kits.txt. Both the players' textures and the menus' pictures of kits are made from this.
#pragma once

#include "forge/forge.h"
#include "forge/people/kit_paint.h"

#include <map>

namespace People
{

inline constexpr const char* kKitDesigns = "content/people/kits.txt";

struct KitId
{
    int team, type;
    auto operator<=>(const KitId&) const = default;
};

// Returns these sources of a format together with the files that this reads.
std::vector<std::string> withKitTables(std::vector<std::string> sources);

std::map<int, Vector3> readKitColours(const Forge::Place& place); // by their ids
std::map<KitId, Kit> readTeamKits(const Forge::Place& place);
// Applies a line of kKitDesigns that concerns a team's kit. Returns false for any other line.
bool applyDesign(std::map<KitId, Kit>& kits, const std::vector<std::string>& words);

} // namespace People
