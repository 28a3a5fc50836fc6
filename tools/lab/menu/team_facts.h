// What a tour compares between the team's screens and the pitch.
#pragma once

#include <string>
#include <vector>

namespace Lab
{

// Remembers both sides as the open screen shows them: the eleven with their positions, the formation and the
// takers.
void rememberSides();
// Returns what differs on the pitch, for the home side or for both. The computer's manager soon changes its
// own side.
std::vector<std::string> compareSides(int count);

// The squads of a dream match: remembers those that were picked, or returns what the sheets have instead.
void rememberPicks();
std::vector<std::string> comparePicks();

} // namespace Lab
