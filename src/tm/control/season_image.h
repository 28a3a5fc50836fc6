// A running competition as one block of fixed size, which saved games hold: its definition with all results,
// the choice of teams, what was drawn by lot, the players' morale and what has changed in the database.
// Loading it builds the season again from its results.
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

// Nothing, with a message, when no competition runs or when it does not fit.
std::optional<std::vector<std::byte>> saveSeason();

// Takes the place of the running competition. False, with a message that names the source, when the image is
// damaged: then nothing has changed.
bool loadSeason(std::span<const std::byte> image, std::string_view source);

// Returns one line about the competition in the image, for lists; "" when it is damaged.
std::string describeSeason(std::span<const std::byte> image);

// The options by which a competition is played go with it.
void storeMatchOptions(TmControlImpl& definition);
void applyDefinitionOptions(const TmControlImpl& definition);

} // namespace TM
