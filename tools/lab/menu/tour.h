// Plays the whole game, from its start through the menus into matches and back, by simulated presses alone.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace Lab
{

// Follows the tour with this name and writes a picture of each screen into the folder, unless it is empty.
// Prints all faults. Returns 0 if there are none. The settings apply as on the game's command line.
int runTour(const std::string& name, const std::string& pictureFolder,
            const std::vector<std::string>& settings);

// Plays one run of the program by these words (tours.h), and ends the process.
[[noreturn]] void playRun(std::string_view words, const std::string& pictureFolder,
                          std::vector<std::string> settings);

} // namespace Lab
