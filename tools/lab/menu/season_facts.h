// What a tour compares between a season, its screens and the pitch.
#pragma once

#include <string>
#include <vector>

namespace Lab
{

// Returns where the open screen of a season says something else than the season: the next match and the group
// on the hub, the first group of the tables, ties and fixtures.
std::vector<std::string> compareSeasonScreen();

// Remembers the next match as the hub shows it: both sides, the ground, who leads which side, and his eleven.
void rememberNextMatch();
std::vector<std::string> compareNextMatch(); // what differs on the pitch

// Writes the next match and all results beside the saved files, or returns whether they are still the same.
void storeSeason();
bool isSeasonAsStored();

} // namespace Lab
