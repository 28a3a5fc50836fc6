// What a tour compares between a season, its screens and the pitch.
#pragma once

#include <string>
#include <vector>

namespace Lab
{

// Returns where the open screen of a season says something else than the season: the next match and the group
// on the hub, the first group of the tables, ties and fixtures, and each side's matches and goals in the
// statistics, which must also be in the order that they show.
std::vector<std::string> compareSeasonScreen();

// Remembers the next match as the hub shows it: both sides, the ground, who leads which side, his eleven, and
// who is missing by the news.
void rememberNextMatch();
int countMissing();                          // by the news of then
std::vector<std::string> compareNextMatch(); // what differs on the pitch

// Returns the result of the last match that people have played in the season, such as "21": first the goals
// of the side that they lead.
std::string lastResultOfPeople();

// Writes the next match and all results beside the saved files, or returns whether they are still the same.
void storeSeason();
bool isSeasonAsStored();

} // namespace Lab
