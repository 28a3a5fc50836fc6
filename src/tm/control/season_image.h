// Converts the running competition to a block of fixed size for saved games, and back. The block contains its
// definition with all results, the choice of teams, everything that was drawn by lot, the players' morale and
// the changes in the database. Loading it builds the season again from the results.
#pragma once

#include "tm/control/definition.h"

#include <cstddef>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace TM
{

inline constexpr std::size_t kSeasonImageBytes = 126844;

// Returns nothing, with a message, if no competition is running or if it doesn't fit into the block.
std::optional<std::vector<std::byte>> saveSeason();

// Replaces the running competition. If the image is damaged, the call logs a message with the source's name,
// returns false and changes nothing.
bool loadSeason(std::span<const std::byte> image, std::string_view source);

// Returns one line of text about the competition in the image, for lists of saved games; empty if it is
// damaged.
std::string describeSeason(std::span<const std::byte> image);

// Copies the user's match options into the definition, so that they are saved with it.
void storeMatchOptions(TmControlImpl& definition);
void applyDefinitionOptions(const TmControlImpl& definition);

} // namespace TM
