// Matches for long tests: which teams meet, and where.
#pragma once

#include <optional>

namespace GUI
{

// With SUPER_SOAK_ALL_TEAMS_STADIUMS each call sets the next two teams and the next ground, or with
// RANDOM_TEAMS_STADIUMS any; with AUTOSMOKE_FORCE_WORST_CASE it sets those of the settings AUTOSMOKE_….
// Returns the ground. Without these settings it returns nothing, and the chosen match stays as it is.
std::optional<int> FE_chooseSoakMatch();

} // namespace GUI
