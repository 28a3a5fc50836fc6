// The check of `lab hud`: a scripted person plays a whole match, and what the HUD and the popups show is
// compared with it.
#pragma once

#include <string>
#include <vector>

namespace Lab
{

// Plays at three sizes of the picture, and ends each match after that many steps at the latest.
bool checkHud(const std::vector<std::string>& settings, int steps);
// Demands a hint for every restart that waits for a person, by keys and by pad, in every language.
bool checkHints(const std::vector<std::string>& settings);
// Draws the first moment of each hint, first by keys and then by pad.
bool drawHints(const std::vector<std::string>& settings, const std::string& file);

} // namespace Lab
