// Plays the whole game, from its start through the menus into matches and back, by simulated presses alone.
#pragma once

#include <string>
#include <vector>

namespace Lab
{

// Follows the tour with this name and writes a picture of each screen into the folder, unless it is empty.
// Prints all faults. Returns 0 if there are none. The settings apply as on the game's command line.
int runTour(const std::string& name, const std::string& pictureFolder,
            const std::vector<std::string>& settings);

} // namespace Lab
